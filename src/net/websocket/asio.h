// Boost's network library, with the coroutines of the language.
#pragma once

#include <utility>  // the library forgets it

#define BOOST_ASIO_HAS_CO_AWAIT 1
#define BOOST_ASIO_HAS_STD_COROUTINE 1

#include <boost/asio.hpp>
#include <boost/beast.hpp>

namespace game {

namespace asio = boost::asio;
namespace beast = boost::beast;

}  // namespace game

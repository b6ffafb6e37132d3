/*
 * Runs HTTP exchanges with libcurl on one background thread and hands their outcomes to the main
 * thread. SendHttp builds an Exchange, queues its start and awaits the answer source; the thread
 * drives the handles through one multi handle, and End settles the source from a call posted to
 * the main thread. Start and Stop only queue changes, so the table of running exchanges needs no
 * lock. An exchange refers to its source weakly, so one whose caller is gone ends without effect.
 */
#include "platform/http/http.h"

#include <curl/curl.h>

#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/enum_names.h"
#include "platform/core/main_thread.h"
#include "platform/tasks/completion_source.h"

namespace game {
namespace {

// Timeouts, failed lookups and broken connections land in the default.
HttpFailure Classify(CURLcode code) {
  switch (code) {
    case CURLE_UNSUPPORTED_PROTOCOL:
    case CURLE_URL_MALFORMAT:
    case CURLE_WEIRD_SERVER_REPLY:
    case CURLE_TOO_MANY_REDIRECTS: return HttpFailure::ProtocolError;
    case CURLE_WRITE_ERROR: return HttpFailure::DataProcessingError;
    default: return HttpFailure::ConnectionError;
  }
}

using AnswerSource = TaskCompletionSource<HttpResponse>;
constexpr std::size_t kLargestAnswer = 32 << 20;

// One request and its answer. The main thread and the transfer thread use it in turn.
class Exchange {
 public:
  // The library keeps pointers to the body, the headers, the error buffer and the response, so an
  // Exchange must stay where it is in memory until its handle is gone.
  Exchange(HttpRequest request, std::weak_ptr<AnswerSource> answer)
      : _request(std::move(request)), _answer(std::move(answer)) {
    for (const auto& header : _request.headers) Add(header.c_str());
    Add("Expect:");  // or a large body waits for a permission that few servers give
    Set(CURLOPT_URL, _request.url.c_str());
    Set(CURLOPT_PROTOCOLS_STR, "http,https");
    Set(CURLOPT_REDIR_PROTOCOLS_STR, _request.url.starts_with("https:") ? "https" : "http,https");
    // The folder of certificates has the same as their file. With it the library would read all of them anew for each
    // connection, and a first login, which makes some eighty at once, would take seconds.
    Set(CURLOPT_CAPATH, static_cast<const char*>(nullptr));
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    Set(CURLOPT_MAXREDIRS, 10L);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_QUICK_EXIT, 1L);  // giving up doesn't wait for a name that is being looked up
    Set(CURLOPT_TIMEOUT_MS, static_cast<long>(_request.timeLimit.count()));
    if (const long silence = _request.longestSilence.count(); silence > 0) {
      Set(CURLOPT_CONNECTTIMEOUT, silence);
      // Less than one byte per second over that many seconds ends the exchange.
      Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
      Set(CURLOPT_LOW_SPEED_TIME, silence);
    }
    Set(CURLOPT_HTTPHEADER, _headers.get());
    // Setting the post fields makes the request a POST, and the custom name below then turns it
    // back into GET, PUT or DELETE. The size is given apart, so a body may hold zero bytes.
    if (_request.method != HttpMethod::GET || !_request.body.empty()) {
      Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(_request.body.size()));
      Set(CURLOPT_POSTFIELDS, _request.body.data());
    }
    if (_request.method != HttpMethod::POST) Set(CURLOPT_CUSTOMREQUEST, ToString(_request.method).c_str());
    Set(CURLOPT_ERRORBUFFER, _reason);
    Set(CURLOPT_WRITEDATA, &_response.body);
    Set(CURLOPT_WRITEFUNCTION, &Receive);
  }

  CURL* Handle() const { return _handle.get(); }

  void End(CURLcode code) {
    const auto answer = _answer.lock();
    if (!answer) return;
    if (code == CURLE_OK) {
      long status = 0;
      curl_easy_getinfo(Handle(), CURLINFO_RESPONSE_CODE, &status);
      _response.status = static_cast<int>(status);
      answer->TrySetResult(std::move(_response));
    } else {
      // The buffer stays empty when the library has nothing to add to the code.
      const std::string reason = *_reason ? _reason : curl_easy_strerror(code);
      answer->TrySetException(std::make_exception_ptr(ConnectionToServerException(Classify(code), reason)));
    }
  }

 private:
  template <class T>
  void Set(CURLoption option, T value) {
    curl_easy_setopt(Handle(), option, value);
  }
  static std::size_t Receive(char* data, std::size_t size, std::size_t count, std::string* body) {
    // Taking fewer bytes than offered makes the library stop with CURLE_WRITE_ERROR, which
    // Classify reports as DataProcessingError.
    if (body->size() + size * count > kLargestAnswer) return 0;
    body->append(data, size * count);
    return size * count;
  }
  // Appending to a list with entries returns the same head as before. It has to be released first,
  // or reset would free the list that it is about to keep.
  void Add(const char* header) { _headers.reset(curl_slist_append(_headers.release(), header)); }

  const HttpRequest _request;
  const std::weak_ptr<AnswerSource> _answer;
  HttpResponse _response;
  char _reason[CURL_ERROR_SIZE] = "";
  std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> _headers{nullptr, &curl_slist_free_all};
  // Declared last and so destroyed first, while the headers and buffers it points to still exist.
  const std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> _handle{curl_easy_init(), &curl_easy_cleanup};
};
using ExchangePtr = std::shared_ptr<Exchange>;

// The thread on which all exchanges run.
class TransferThread {
 public:
  ~TransferThread() {
    // Ending is queued like any other change, so the flag is set on the thread that reads it, and
    // the poll wakes for it.
    Do([this] { _isEnding = true; });
    _thread.join();
  }

  void Start(ExchangePtr exchange) {
    Do([this, exchange = std::move(exchange)] {
      curl_multi_add_handle(_multi.get(), exchange->Handle());
      // The map's share keeps the exchange alive while the library works with its handle.
      _running.emplace(exchange->Handle(), exchange);
    });
  }

  void Stop(ExchangePtr exchange) {
    // An exchange that has ended by itself is no longer in the map, and Remove then does nothing.
    Do([this, exchange = std::move(exchange)] { Remove(exchange->Handle()); });
  }

 private:
  void Do(std::function<void()> change) {
    {
      const std::lock_guard lock(_mutex);
      _changes.push_back(std::move(change));
    }
    // Comes after the change is queued. A wakeup sent before the thread polls makes its next poll
    // return at once, so the change isn't left waiting.
    curl_multi_wakeup(_multi.get());
  }

  void Run() {
    for (TakeChanges(); !_isEnding; TakeChanges()) {
      int count = 0;
      curl_multi_perform(_multi.get(), &count);
      while (const auto* message = curl_multi_info_read(_multi.get(), &count)) {
        // Copied first, because removing the handle invalidates the message.
        const auto code = message->data.result;
        PostToMainThread([exchange = Remove(message->easy_handle), code] { exchange->End(code); });
      }
      // The library doesn't wake for a server's next address when it has given up one, so an exchange looks by itself.
      curl_multi_poll(_multi.get(), nullptr, 0, _running.empty() ? 60'000 : 100, nullptr);
    }
    while (!_running.empty()) Remove(_running.begin()->first);
  }

  void TakeChanges() {
    std::vector<std::function<void()>> changes;
    {
      const std::lock_guard lock(_mutex);
      // The changes run outside the lock, so a caller waits for no more than the swap.
      changes.swap(_changes);
    }
    for (const auto& change : changes) change();
  }

  ExchangePtr Remove(CURL* handle) {
    const auto exchange = _running.extract(handle);
    if (exchange) curl_multi_remove_handle(_multi.get(), handle);
    return exchange ? exchange.mapped() : nullptr;
  }

  const std::unique_ptr<CURLM, decltype(&curl_multi_cleanup)> _multi{curl_multi_init(), &curl_multi_cleanup};
  std::mutex _mutex;
  std::vector<std::function<void()>> _changes;
  std::unordered_map<CURL*, ExchangePtr> _running;  // used only on that thread, like the next one
  bool _isEnding = false;
  // Must stay the last member: the thread starts here and uses the ones above.
  std::thread _thread{[this] { Run(); }};
};

}  // namespace

ConnectionToServerException::ConnectionToServerException(HttpFailure outcome, const std::string& reason)
    : Exception(ToString(outcome), std::make_exception_ptr(Exception(reason))) {}

Task<HttpResponse> SendHttp(HttpRequest request, CancellationToken token) {
  static TransferThread s_transfers;
  token.ThrowIfCancelled();
  const auto answer = std::make_shared<AnswerSource>();
  const auto exchange = std::make_shared<Exchange>(std::move(request), answer);
  s_transfers.Start(exchange);
  // The callback refers to locals, so the registration is declared after them and goes before they
  // do.
  const auto registration = token.Register([&] {
    s_transfers.Stop(exchange);
    answer->TrySetCancelled();
  });
  co_return co_await answer->Task();
}

}  // namespace game

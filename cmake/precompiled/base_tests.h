// The precompiled header of the tests below the floor of the meta-game.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base.h"

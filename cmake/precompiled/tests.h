// The precompiled header of the tests from the floor of the meta-game upwards.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "client.h"

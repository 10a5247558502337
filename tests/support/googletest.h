#pragma once

// GoogleTest without its matchers and death tests, which hardly any test needs: compiling their templates takes a sixth
// of the time for each file. Include <gtest/gtest-death-test.h> for death tests.

#define GOOGLETEST_INCLUDE_GTEST_GTEST_DEATH_TEST_H_
#define GOOGLETEST_INCLUDE_GTEST_GTEST_MATCHERS_H_
namespace testing::internal
{
class DefaultDeathTestFactory;
}
#include <atomic>
#include <gtest/gtest.h>
#undef GOOGLETEST_INCLUDE_GTEST_GTEST_DEATH_TEST_H_
#undef GOOGLETEST_INCLUDE_GTEST_GTEST_MATCHERS_H_

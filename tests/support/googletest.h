#pragma once

// GoogleTest without its matchers and death tests, which hardly anybody needs: each file of tests would work out their
// templates again, a sixth of the time that it takes to compile. Who needs them includes <gtest/gtest-death-test.h>.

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

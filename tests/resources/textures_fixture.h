#pragma once

#include "tests/platform/graphics_fixture.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace Kovra
{
/// A device, while leaks are looked for: the software driver keeps some memory for good.
class TextureTest : public GraphicsTest
{
protected:
    void SetUp() override
    {
#ifdef __SANITIZE_ADDRESS__
        const __lsan::ScopedDisabler driver;
#endif
        GraphicsTest::SetUp();
    }
};
}

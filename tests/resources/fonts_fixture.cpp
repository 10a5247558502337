/*
 * Supplies the reader tests with the shared test fonts; the texture table is started before the
 * fonts, and the fonts are released before the level's textures.
 */
#include "resources/textures/texture_names.h"
#include "resources/textures/textures.h"
#include "tests/resources/reader_fixtures.h"
#include "tests/resources/test_fonts.h"

namespace Kovra
{
ReaderFixture Fixture_Fonts()
{
    return {[]
            {
                EXPECT_TRUE(StartTextureTable());
                StartFonts();
            },
            WriteFonts,
            []
            {
                ReleaseFonts();
                ReleaseLevelTextures();
            }};
}
}

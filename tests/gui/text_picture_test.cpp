#include "tests/gui/text_fixture.h"

namespace Kovra
{
namespace
{
class TextPicture : public TextTest
{
};
}

TEST_F(TextPicture, Look)
{
    const Picture picture = DrawFrame(
        []
        {
            f32 y = 10;
            for (const f32 size : {2.0f, 1.0f, 0.8f, 0.6f, 0.5f, 0.4f})
            {
                DrawTextAtSized(20, y, size, 0xFFE8E2D2, 0, u"The sergeant waits by the ruined bridge at dawn, 12 June 1944.");
                y += 40 * size;
                DrawTextAtSized(20, y, size, 0xFFE8E2D2, 0, u"OBJECTIVE: DESTROY THE AMMUNITION DUMP");
                y += 40 * size;
            }
            const Rect box = {{700, 400}, {1200, 700}};
            FillRect(box, 0x40000000);
            DrawText2D({.mText = u"Wrapped text stands in a rectangle, and long words such as "
                                 u"Donaudampfschifffahrtsgesellschaftskapitaen are cut with a hyphen.",
                        .mLayout = &box, .mSize = 0.8f, .mColour = 0xFFFFFFFF,
                        .mFlags = kTextInRect | kTextWrap | kTextCentre | kTextMiddle | kTextDarkShadow});
        });
    ShowPicture(picture, "text");
}
}

#include "gui/elements/text_element.h"
#include "gui/elements/text_reveal.h"
#include "tests/gui/quad_fixture.h"

// The sanitizers have a heap of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

extern "C" void *__libc_malloc(size_t size);
extern "C" void *__libc_realloc(void *block, size_t size);

static thread_local bool sIsCounting = false;
static thread_local unsigned sAllocations = 0;

extern "C" void *malloc(size_t size)
{
    sAllocations += sIsCounting;
    return __libc_malloc(size);
}

extern "C" void *realloc(void *block, size_t size)
{
    sAllocations += sIsCounting;
    return __libc_realloc(block, size);
}

namespace Kovra
{
using SteadyPage = QuadFixture;

TEST_F(SteadyPage, AllocatesNothing)
{
    static f32 sValue = 0.5f;
    RegisterFloatVariable(u"Test.Value", &sValue, 0, 1);
    RegisterCommand(u"Test.Print",
                    [](bool) { return ConsolePrintLine(u"a longer text than fits into its small place"); });
    MenuPage &page = AddPage("Page");
    for (const ObjectType &type : GetObjectTypes())
    {
        if (type.mCreate && type.mName && type.mType != GUIType::MenuPage)
        {
            GUIObject *object = CreateGUIObject(type.mType, {{0, 0}, {200, 100}});
            object->AssignUniqueId();
            object->mVisibilityConditions.mMode = GUIConditionList::Mode::Any;
            Append(object->mVisibilityConditions.mConditions, MakeCondition("Test.Value", nullptr, "0.7"));
            page.AddChild(object);
            TextElement &text = Add<TextElement>(*object, "Text", {{0, 0}, {100, 50}});
            text.mTextFlags = 0;
            text.SetTextRevealEnabled(true);
            SetCommand(text.GetOrCreateCommands().mPopulate, "Test.Print", "x");
        }
    }
    OpenMenuPage(page.GetId());
    Step(kOpening);
    const auto runFrame = []
    {
        ++gFrameTimer.mFrameCounter;
        UpdateGUI();
        DrawOpenPages(false);
        Flush2DBatch();
    };
    runFrame();
    sIsCounting = true;
    runFrame();
    const unsigned steady = sAllocations;
    FreeHeap(AllocHeap(16));
    sIsCounting = false;
    EXPECT_EQ(steady, 0u);
    EXPECT_EQ(sAllocations, 1u);
    EXPECT_FALSE(Record([] { DrawOpenPages(false); }).empty());
}
}
#endif

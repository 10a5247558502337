// This game has no voices, so there must be time to read each line of a scene.

#include "data/column/valley.h"
#include "data/fort/fort_plan.h"
#include "resources/chunks/chunk_file.h"
#include "resources/text/text_tables.h"
#include "scenes/cutscene_registry.h"
#include "scenes/screen_events.h"
#include "tests/support/game_driver.h"

#include <algorithm>

namespace Kovra
{
/// A line ends early when the next one begins, or the scene ends.
static void ExpectTimeToRead(const CutsceneObject &scene, const std::string &language)
{
    // A line of 30 letters needs 0.5 + 30 / 12 = 3 seconds.
    constexpr f32 kLettersASecond = 12, kWhistle = 0.5f; // seconds before each line
    // When speech goes on after the scene, its last line has no end, and the huge number lets it
    // pass.
    f32 end = scene.mFlags & CutsceneObject::SpeechGoesOn ? 1e9f : scene.mDuration;
    // Goes backwards, so that the end is always the start of the line after this one. This relies
    // on events in the order of their times.
    for (u32 i = scene.mEvents.GetCount(); i-- > 0;)
    {
        // The kind must be checked before the cast below, which checks nothing itself.
        if (scene.mEvents[i]->GetKind() != PlayDialogueEvent::kEventKind)
        {
            continue;
        }
        const auto &event = static_cast<const PlayDialogueEvent &>(*scene.mEvents[i]);
        const char16_t *text = FindText(HashName(Names::kSpokenTexts), event.mLine);
        ASSERT_TRUE(text);
        const f32 letters = static_cast<f32>(std::char_traits<char16_t>::length(text));
        EXPECT_GE(end - event.mTime, kWhistle + letters / kLettersASecond)
            << scene.mName.GetText() << " in " << language << ", at " << event.mTime << " s";
        end = event.mTime;
    }
}

TEST(SceneLines, StayAsLongAsEachTranslationNeeds)
{
    for (const std::string language : {"english", "french", "italian", "german", "spanish"})
    {
        // The language is a start argument, so each one needs a game of its own.
        GameDriver game({.mWidth = 160, .mHeight = 90, .mArguments = "-language=" + language, .mDrawsWorld = false});
        ASSERT_TRUE(game.ReachFrontEnd());
        for (const char *file : {kFortMissionFile, kColumnMissionFile})
        {
            // Loading the mission files is enough to find their scenes, and no level has to be
            // started.
            EXPECT_TRUE(LoadChunkFile(file));
        }
        for (const char *name : {"Opening", "Closing", "ColumnOpening", "ColumnClosing"})
        {
            const CutsceneObject *scene = FindCutscene(HashName(name));
            ASSERT_TRUE(scene) << name;
            ExpectTimeToRead(*scene, language);
        }
    }
}
}

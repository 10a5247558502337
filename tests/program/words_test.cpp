// Texts of the fort's mission: spoken lines, advice, notes, and the choices after the player's death.

#include "audio/dialogue/spoken_lines.h"
#include "audio/sounds/sound_events.h"
#include "data/fort/fort_music.h"
#include "data/fort/fort_objectives.h"
#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/classes/logic/logic_trigger.h"
#include "entity/messages/message_router.h"
#include "flow/checkpoint.h"
#include "frontend/hud/prompts.h"
#include "game/characters/game_statistics.h"
#include "game/characters/players.h"
#include "resources/text/text_tables.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/player.h"

namespace Kovra
{
static bool IsHeard(Player &player, const char *line)
{
    const char16_t *text = FindText(HashName(Names::kSpokenTexts), HashName(line));
    EXPECT_TRUE(text) << line;
    std::string expected;
    for (; text && *text; ++text)
    {
        expected += *text < 0x80 ? static_cast<char>(*text) : '?';
    }
    player.TakeOutput();
    return player.Run("Dravik2.HUD.SubtitlesPopFn") && player.TakeOutput() == expected + '\n';
}

static bool IsSilent(Player &player)
{
    return !player.Run("Dravik2.HUD.SubtitlesPopFn");
}

static void Put(Player &player, const Vector3 &place)
{
    gLogicHooks.mPlaceObject(FindLocalCharacter(), place, BasisFromDirection(kWorldUp, kFortWell - place));
    player.Wait(0.3f);
}

static NameHash GetAdvice()
{
    const HUDPrompt &prompt = GetHUDPrompts().GetTutorial(false);
    return prompt.IsLive() ? prompt.mTextKey : 0;
}

TEST(Words, WaitForEachOtherAndGoWithTheirReason)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(0.1f);
    for (u32 fallen = 0; Actor * actor : GetActors()) // half of those in the yard
    {
        const bool sleeps = actor->mPlayer == kNoEntity && Length3(actor->GetPosition() - kFortWell) < 5;
        if (sleeps && fallen++ < 4)
        {
            actor->Kill();
        }
    }
    player.Wait(0.2f);
    const auto isTense = [](MoodMusicEntity mood)
    { return static_cast<const LogicTrigger *>(FindEntity(kFortMusicId + mood))->GetResult(); };
    EXPECT_FALSE(isTense(Fighting)) << "nobody has noticed";
    EmptyTheFort(player);
    EXPECT_TRUE(player.WaitUntil([&] { return IsHeard(player, "GetIn"); }));
    EXPECT_TRUE(FindSoundEvent(HashName(Names::kWhistleSound))->mWasPlayed);
    SpeakLine(HashName("Attack.Wall"));
    SpeakLine(HashName("StopCart"));
    ForgetLine(HashName("GetIn"));
    ForgetLine(HashName("Attack.Wall"));
    SpeakLine(HashName("no such line"));
    player.Pause();
    ASSERT_TRUE(player.See(Names::kPausePage));
    player.Wait(10);
    EXPECT_TRUE(IsHeard(player, "GetIn")) << "the pause has cut it off";
    player.GoBack();
    player.Wait(7.5f);
    EXPECT_TRUE(IsHeard(player, "StopCart"));
    player.Wait(5);
    EXPECT_TRUE(IsSilent(player));

    // Advice disappears when the player follows it, and when it is too late for it.
    Put(player, At(0, -45, 0));
    EXPECT_EQ(GetAdvice(), HashName("Advice.Quiet")) << "before the bridge: on it a shot wakes them all";
    player.PressKey('2');
    player.Wait(1);
    EXPECT_EQ(GetAdvice(), 0u);
    Put(player, At(0, -28, 0));
    EXPECT_EQ(GetAdvice(), HashName("Advice.Aim"));
    Put(player, At(0, -17, 0));
    EXPECT_NE(GetAdvice(), HashName("Advice.Crouch")) << "hardly anybody is left whom he could wake";
    Put(player, At(0, -9, 0));
    Put(player, At(6, -45, 0));
    EXPECT_EQ(GetAdvice(), 0u) << "he has been inside";
    EXPECT_FALSE(isTense(Searching)) << "nobody was left there";

    // A checkpoint was saved there. Before that, trying again means starting from the beginning.
    const auto die = [&]
    {
        player.Wait(3); // whoever has come back can't be hurt yet
        ASSERT_TRUE(player.Run("Player.Die") && player.See(Names::kGameOverPage));
        player.Wait(0.3f);
    };
    const auto canRestart = [] { return !FindGUIWidget(HashName("GameOver.Restart"))->IsHidden(); };
    ASSERT_TRUE(player.WaitUntil([] { return HasCheckpoint(); }));
    EXPECT_TRUE(player.Run("Profile.CMD.IsSaving"));
    for (u32 deaths = 1; deaths < 4; ++deaths)
    {
        die();
        EXPECT_EQ(GetGameStats().mCounters[u32(Statistic::Deaths)], deaths);
        EXPECT_EQ(player.Run("FrontEnd.InGame.GameOver.PopulateSubtitleText"), deaths == 3)
            << "advice on the difficulty";
        ASSERT_TRUE(player.Choose("GameOver.TryAgain") &&
                    player.WaitUntil([] { return GetLevelState() != LevelState::Play; }) && player.ReachPlay());
    }
    EXPECT_NE(player.TakeOutput().find("choose Options"), std::string::npos);
    player.Pause();
    ASSERT_TRUE(player.Choose("Pause.Options") && player.Choose("Options.Difficulty") &&
                player.Choose("Difficulty.easy") && player.See(Names::kOptionsPage));
    player.GoBack();
    ASSERT_TRUE(player.Choose("Pause.Resume"));
    SpeakLine(HashName("Headlights"));
    die();
    EXPECT_FALSE(player.Run("FrontEnd.InGame.GameOver.PopulateSubtitleText")) << "he has followed it";
    EXPECT_TRUE(canRestart());
    ASSERT_TRUE(player.Choose("GameOver.Restart") && player.Choose("MessageBox.No"));
    EXPECT_TRUE(HasCheckpoint()) << "a slip of the finger loses nothing";
    ASSERT_TRUE(player.Choose("GameOver.Restart") && player.Choose("MessageBox.Yes") &&
                player.WaitUntil([] { return !HasCheckpoint(); }) && player.ReachPlay());
    EXPECT_FALSE(IsHeard(player, "Headlights"));
    EXPECT_TRUE(player.WaitUntil([&] { return IsHeard(player, "GetIn"); }));
}

/// LANGUAGE=german HEIGHT=1080: pictures to check that all texts are readable and hide nothing.
TEST(Words, DISABLED_Looks)
{
    const char *language = std::getenv("LANGUAGE"), *lines = std::getenv("HEIGHT");
    const i32 height = lines ? std::atoi(lines) : 540;
    Player player({.mWidth = height * 16 / 9,
                   .mHeight = height,
                   .mArguments = std::string("-language=") + (language ? language : "english"),
                   .mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    const auto look = [&](f32 seconds, const char *name)
    {
        player.Wait(seconds);
        Look(player, std::string("words_") + (language ? language : "english") + std::to_string(height) + name);
    };
    const auto hold = [] { return GetObjectives().FindClassInstance(HoldLampObjective); };
    const auto complete = [&](u32 objective)
    { SendEntityMessage(*hold(), CreateEntityMessage(MessageId::CompleteObjective), objective); };
    look(2.5f, "_1_start");
    EmptyTheFort(player);
    Put(player, At(0, -30, 0));
    look(6, "_2_bridge");
    Put(player, At(0, -12, 0));
    look(3.5f, "_3_yard");
    Put(player, At(-6, 13.3f, -3.2f));
    complete(ClearYardObjective);
    player.Wait(1);
    complete(FindOilObjective);
    look(3.5f, "_4_oil");
    Put(player, At(14.8f, 15.8f, 17));
    complete(CarryOilObjective);
    look(3.5f, "_5_lamp");
    for (const u32 attack :
         {FirstAttackObjective + 0u, FirstAttackObjective + 1u, FirstAttackObjective + 2u, u32(StopCartObjective)})
    {
        SendEntityMessage(*hold(), CreateEntityMessage(MessageId::ReadyObjective), attack);
        look(5, ("_6_attack_" + std::to_string(attack)).c_str());
    }
    ASSERT_TRUE(player.Run("Player.Die") && player.See(Names::kGameOverPage));
    look(0.5f, "_7_death");
}
}

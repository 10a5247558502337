// Tests whether new players can learn the controls from the screen.

#include "data/fort/fort_plan.h"
#include "entity/classes/logic/logic_hooks.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/players.h"
#include "game/objects/trap.h"
#include "game/weapons/item.h"
#include "gui/draw2d/button_glyphs.h"
#include "resources/blueprints/input_bindings.h"
#include "saves/profile/player_profile.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "tests/program/page_checks.h"
#include "tests/program/player.h"

#include <cstdlib>
#include <string_view>

namespace Kovra
{
/// A player who knows only what the HUD says.
class NewPlayer : public Player
{
public:
    NewPlayer() : Player(kQuick) {}

    /// Returns the key whose sign precedes these words, or 0 if there is no such text on the screen.
    static u32 FindKeyFor(std::u16string_view words)
    {
        u32 key = 0;
        MenuPage &page = *FindMenuPage(HashName(Names::kHUDPage));
        page.ReapplyVisibility();
        VisitObjects(page,
                     [&](GUIObject &object)
                     {
                         const TextElement *text = AsText(&object);
                         const char16_t *shown = text && IsSeen(text) ? text->GetShownText() : nullptr;
                         if (shown && std::u16string_view(shown).find(words) != std::u16string_view::npos)
                         {
                             key = GetActionKey(u32(shown[0] - kFirstActionCode));
                         }
                     });
        return key;
    }

    bool WaitForKey(std::u16string_view words, u32 &key, f32 seconds = 20)
    {
        for (f32 time = 0; time < seconds && (key = FindKeyFor(words)) == 0; time += 0.25f)
        {
            Wait(0.25f, 0.05f);
        }
        return key != 0;
    }

    void GoTo(const Vector3 &place)
    {
        gLogicHooks.mPlaceObject(FindLocalCharacter(), place, MatrixFromDirection(GetDirection(Heading::South)));
        Wait(0.5f, 0.05f);
    }

    /// Returns false if no text explains how.
    bool LaySatchel()
    {
        u32 key = 0;
        GoTo(At(-4.9f, 9.2f, 0));
        if (!WaitForKey(u"Take: Satchel charge", key))
        {
            return false;
        }
        HoldKey(key, 0.3f);
        if (!WaitForKey(u"Place the explosive", key, 1))
        {
            return false;
        }
        HoldKey(key, 0.3f);
        Wait(4, 0.05f);
        return true;
    }

    bool Bandage()
    {
        u32 key = 0;
        for (u32 step = 0; step < 6 && !WaitForKey(u"Bandage your wounds", key, 0.5f); ++step)
        {
            if (!WaitForKey(u"Switch to your bandages", key, 0.5f))
            {
                return false;
            }
            PressKey(key);
            Wait(0.5f, 0.05f);
        }
        PressKey(key);
        Wait(4.5f, 0.05f);
        return true;
    }
};

static u32 CountTraps()
{
    u32 count = 0;
    for (const GamePhysicalObject *object : GetGamePhysicalObjects())
    {
        count += object->GetClassId() == Trap::kClass;
    }
    return count;
}

TEST(Hints, TellHowToLayASatchelAndToUseABandage)
{
    for (const bool areOn : {false, true})
    {
        SCOPED_TRACE(areOn);
        NewPlayer player;
        ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
        EmptyTheFort(player);
        gPlayerProfile.mOptions.mHasTutorials = areOn;
        ActorClient &soldier = *FindLocalPlayerActor();
        const Item *weapon = soldier.GetCurrentWeapon();
        EXPECT_EQ(player.LaySatchel(), areOn);
        EXPECT_EQ(CountTraps(), u32(areOn));
        EXPECT_EQ(NewPlayer::FindKeyFor(u"Place the explosive"), 0u) << "there is no other";
        EXPECT_EQ(soldier.GetCurrentWeapon(), weapon);

        soldier.SetHealth(30);
        EXPECT_EQ(player.Bandage(), areOn);
        EXPECT_EQ(soldier.GetHealth() > 75, areOn) << soldier.GetHealth();
        EXPECT_EQ(player.TakeOutput(), "");
    }
}

/// The second mission has more objectives than there is room for.
TEST(Hints, TheMapBeginsWithWhatIsToBeDone)
{
    Player player(kQuick);
    ASSERT_TRUE(player.StartLevel("Column/Column_LVL02"));
    player.Wait(1);
    player.TakeOutput();
    player.Run("Frontend.MapAndObjectives.IsToBeDone 0");
    player.Run("Frontend.MapAndObjectives.Objective 0");
    EXPECT_EQ(player.TakeOutput(), "1\nClimb onto a lorry.\n");
}

/// Pictures of the texts that players read: build/pictures/hints_*.png.
TEST(Hints, DISABLED_Look)
{
    const char *language = std::getenv("LANGUAGE");
    Player player({.mWidth = 1024,
                   .mHeight = 768,
                   .mArguments = language ? std::string("-language=") + language : "",
                   .mDrawsWorld = false});
    ASSERT_TRUE(player.StartLevel(Names::kFortLevel));
    player.Wait(9);
    player.PressKey('F');
    FindLocalPlayerActor()->SetHealth(30);
    player.Wait(0.6f, 0.05f);
    Look(player, "hints_item");
    FeedKey(kKeyTab, true);
    player.Wait(0.8f, 0.05f);
    Look(player, "hints_map");
    FeedKey(kKeyTab, false);
    player.Wait(0.5f, 0.05f);
    player.PressPad(kPadY);
    player.Wait(0.5f, 0.05f);
    Look(player, "hints_pad");
    for (const bool isPad : {true, false})
    {
        player.Take(isPad ? Device::Pad : Device::Keyboard);
        player.Pause();
        ASSERT_TRUE(player.See(Names::kPausePage));
        Look(player, isPad ? "hints_pause_pad" : "hints_pause");
        if (isPad)
        {
            player.GoBack();
            player.Wait(1);
        }
    }
}
}

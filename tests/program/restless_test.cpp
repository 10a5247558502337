// Random input on all pages and in a paused level. It may lead anywhere, but never to a crash or a dead end.

#include "core/maths/random.h"
#include "core/startup/user_files.h"
#include "platform/files/files.h"
#include "saves/profile/cloud_file.h"
#include "tests/program/player.h"

#include <cstdlib>
#include <fstream>
#include <sstream>

namespace Kovra
{
namespace
{
constexpr u32 kMenuKeys[] = {kKeyUp,
                             kKeyDown,
                             kKeyDown,
                             kKeyDown,
                             kKeyLeft,
                             kKeyRight,
                             kKeyRight,
                             kKeyReturn,
                             kKeyReturn,
                             kKeyReturn,
                             kKeyEscape,
                             kKeyF1,
                             kKeyF1 + 1,
                             kKeyF1 + 4,
                             'A',
                             kKeySpace};
constexpr std::pair<i32, i32> kSizes[] = {{320, 180}, {240, 180}, {420, 180}};

/// Makes the player's files unwritable, as if the disk were full or gone, and writable again.
void ToggleDisk()
{
    char folder[kLongestPath];
    EXPECT_TRUE(BuildSettingsPath("Corvane Velmoran 2", folder, sizeof folder));
    const std::string away = std::string(folder) + ".away";
    WaitForSavedFiles();
    if (std::filesystem::exists(away))
    {
        std::filesystem::remove_all(folder);
        std::filesystem::rename(away, folder);
        return;
    }
    std::filesystem::rename(folder, away);
    std::ofstream(folder) << "a file in place of the folder";
}

std::string Press(Player &player, RandomState &random)
{
    const auto choose = [&random](u32 count) { return u32(RandomIntInRange(random, 0, i32(count) - 1)); };
    const u32 what = choose(40);
    if (what == 0)
    {
        const auto &[width, height] = kSizes[choose(std::size(kSizes))];
        EXPECT_TRUE(ResizeRenderTarget(width, height));
        return "size " + std::to_string(width);
    }
    if (what == 1)
    {
        ToggleDisk();
        return "disk";
    }
    if (what < 8)
    {
        const f32 x = f32(choose(1280)), y = f32(choose(720));
        player.PointAt(x, y);
        player.Click();
        return "click " + std::to_string(i32(x)) + "," + std::to_string(i32(y));
    }
    const u32 key = kMenuKeys[choose(std::size(kMenuKeys))];
    player.PressKey(key);
    return "key " + std::to_string(key);
}

/// Returns to the main menu, using only keys.
bool GoHome(Player &player, RandomState &random)
{
    const auto isHome = [] { return GetCurrentMenuPageName() == HashName(Names::kMainMenuPage); };
    for (u32 attempt = 0; attempt < 60 && !isHome(); ++attempt)
    {
        if (GetCurrentMenuPageName() == HashName(Names::kMessageBoxPage))
        {
            player.PressKey(RandomIntInRange(random, 0, 1) ? kKeyLeft : kKeyRight);
            player.PressKey(kKeyReturn);
        }
        else
        {
            player.PressKey(GetCurrentMenuPageName() == HashName(Names::kTitlePage) ? kKeyReturn : kKeyEscape);
        }
        player.Wait(1, 0.05f);
        if (std::getenv("TELLS"))
        {
            const MenuPage *page = GetFocusedPage();
            std::printf("home: %s\n", page ? page->GetName() : "-");
        }
    }
    return isHome() || !player.IsRunning(); // where he may have said yes
}

void PlayRestlessly(u32 seed, bool inLevel)
{
    RandomState random(seed);
    Player player({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false, .mSeed = seed});
    ASSERT_TRUE(inLevel ? player.StartLevel(Names::kFortLevel) : player.ReachFrontEnd());
    const char *tells = std::getenv("TELLS");
    for (u32 step = 0; step < 400 && player.IsRunning(); ++step)
    {
        if (inLevel && GetLevelState() == LevelState::Play && !IsGamePaused())
        {
            player.PressKey(kKeyEscape);
            player.Wait(0.5f);
        }
        const std::string input = Press(player, random);
        player.Wait(0.05f * f32(1 + RandomIntInRange(random, 0, 8)), 0.05f);
        if (tells)
        {
            const MenuPage *page = GetFocusedPage();
            std::printf("%u %s: %s\n", step, input.c_str(), page ? page->GetName() : "-");
        }
    }
    if (player.IsRunning())
    {
        if (GetApplicationState() == ApplicationState::InLevel)
        {
            player.Run("Core.Quit");
            EXPECT_TRUE(player.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }, 0.2f));
        }
        const MenuPage *page = GetFocusedPage();
        EXPECT_TRUE(GoHome(player, random)) << "seed " << seed << " from " << (page ? page->GetName() : "nowhere");
    }
    std::istringstream output(player.TakeOutput());
    for (std::string line; std::getline(output, line);)
    {
        const bool isOfDisk = line.find("can't be written") != line.npos || line.find("can't be saved") != line.npos;
        EXPECT_TRUE(isOfDisk) << "seed " << seed << ": " << line;
    }
}
}

/// SEEDS=20 plays so many of them, starting with FROM=9. TELLS=1 prints what he presses.
TEST(Restless, DISABLED_Menus)
{
    const auto getNumber = [](const char *name, i32 other)
    {
        const char *value = std::getenv(name);
        return static_cast<u32>(value ? std::atoi(value) : other);
    };
    for (u32 seed = getNumber("FROM", 1); seed <= getNumber("SEEDS", 4); ++seed)
    {
        PlayRestlessly(seed, false);
        PlayRestlessly(seed, true);
    }
}
}

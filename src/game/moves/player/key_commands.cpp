#include "game/moves/player/key_commands.h"

#include "game/moves/player/player_actions.h"
#include "game/moves/player/player_object.h"

#include <cstring>
#include <iterator>
#include <string_view>

namespace Kovra
{
namespace
{
/// All that one key does, in different situations.
struct KeyCommand
{
    const char *mName;
    u8 mStoredNumber;         // in saves/profile/local_options.h; a new command takes its kKeyCount, which grows by one
    PlayerAction mActions[4]; // repeats the first one if there are fewer
    bool mIsOpposite = false; // the opposite of an action that has two directions
};

template <class... More>
constexpr KeyCommand On(const char *name, u8 number, PlayerAction first, More... more)
{
    KeyCommand command = {name, number, {first, first, first, first}};
    u32 place = 1;
    ((command.mActions[place++] = more), ...);
    return command;
}

constexpr KeyCommand OnOpposite(const char *name, u8 number, PlayerAction action)
{
    KeyCommand command = On(name, number, action);
    command.mIsOpposite = true;
    return command;
}

struct Group
{
    const char *mName;
    const char *mLast; // last of its commands
};
}

static constexpr KeyCommand kCommands[] = {
    On("Forward", 0, PlayerAction::MoveForward),
    OnOpposite("Left", 1, PlayerAction::MoveRight),
    OnOpposite("Backwards", 3, PlayerAction::MoveForward),
    On("Right", 2, PlayerAction::MoveRight),
    On("Sprint", 5, PlayerAction::Fast),
    On("Walk", 4, PlayerAction::Slow),
    On("Crouch", 6, PlayerAction::Crouch),
    On("LieDown", 37, PlayerAction::Prone),
    On("Vault", 14, PlayerAction::ContextMove),
    On("Cover", 16, PlayerAction::Cover),

    On("Fire", 7, PlayerAction::Fire, PlayerAction::FireWeapon),
    On("Aim", 10, PlayerAction::Aim, PlayerAction::CancelItem),
    On("ToggleAim", 39, PlayerAction::ToggleAim),
    On("Scope", 38, PlayerAction::ToggleScope),
    On("HoldBreath", 13, PlayerAction::HoldBreath),
    On("ZoomIn", 11, PlayerAction::ZoomIn),
    On("ZoomOut", 12, PlayerAction::ZoomOut),
    On("Reload", 8, PlayerAction::Reload),
    On("Shoulder", 30, PlayerAction::SwapShoulder),
    On("Binoculars", 28, PlayerAction::ToggleBinoculars),

    On("Rifle", 17, PlayerAction::Rifle),
    On("Pistol", 18, PlayerAction::Pistol),
    On("ThirdWeapon", 19, PlayerAction::ThirdWeapon),
    On("PreviousWeapon", 20, PlayerAction::PreviousWeaponWheel),
    On("NextWeapon", 21, PlayerAction::NextWeaponWheel),
    On("Throw", 24, PlayerAction::ReadyItem, PlayerAction::UseItem),
    On("NextItem", 23, PlayerAction::NextItem),
    On("PreviousItem", 22, PlayerAction::PreviousItem),
    On("Grenade", 42, PlayerAction::SelectGrenade),
    On("Mine", 34, PlayerAction::SelectMine),
    On("Tripmine", 35, PlayerAction::SelectTripMine),
    On("Satchel", 36, PlayerAction::SelectSatchel),

    On("Use", 15, PlayerAction::Interact, PlayerAction::ContextUse, PlayerAction::Pickup, PlayerAction::Search),
    On("Map", 26, PlayerAction::ShowMarkers, PlayerAction::Objectives, PlayerAction::Scoreboard),
    On("Chat", 29, PlayerAction::Chat),
    On("Talk", 41, PlayerAction::Talk),
};
static_assert(std::size(kCommands) == kKeyCommandCount);

static constexpr Group kGroups[] = {{"Move", "Cover"}, {"Aim", "Binoculars"}, {"Arms", "Satchel"}, {"Other", "Talk"}};
static_assert(std::string_view(std::rbegin(kGroups)->mLast) == std::rbegin(kCommands)->mName,
              "the last command must end the last group");

/// Pairs of commands that may share a key, by their stored numbers.
static constexpr u8 kSharing[][2] = {{5, 13}, {13, 15}, {11, 20}, {11, 21}, {12, 20}, {12, 21}};

const char *GetKeyCommandName(u32 command)
{
    return kCommands[command].mName;
}

const char *GetKeyCommandGroup(u32 command)
{
    const Group *group = kGroups;
    for (u32 i = 0; i < command; ++i)
    {
        group += std::string_view(kCommands[i].mName) == group->mLast;
    }
    return group->mName;
}

bool MayShareKey(u32 command, u32 other)
{
    const u32 first = GetStoredKeyNumber(command), second = GetStoredKeyNumber(other);
    for (const auto &pair : kSharing)
    {
        if ((pair[0] == first && pair[1] == second) || (pair[0] == second && pair[1] == first))
        {
            return true;
        }
    }
    return false;
}

u32 GetStoredKeyNumber(u32 command)
{
    return kCommands[command].mStoredNumber;
}

u32 GetCommandKey(u32 command)
{
    return GetActionKey(static_cast<u32>(kCommands[command].mActions[0]), kCommands[command].mIsOpposite);
}

void SetCommandKey(u32 command, u32 key)
{
    for (const PlayerAction action : kCommands[command].mActions)
    {
        gControlChoice.mKeys[static_cast<u32>(action)][kCommands[command].mIsOpposite] = static_cast<u16>(key);
    }
    BindPlayerControls();
}

void ResetCommandKeys()
{
    std::memset(gControlChoice.mKeys, 0, sizeof(gControlChoice.mKeys));
    BindPlayerControls();
}

void BindPlayerControls()
{
    if (PlayerObject *player = GetLocalPlayer())
    {
        player->mController.BindControls();
    }
}
}

#include "game/moves/player/key_commands.h"

#include "core/input/key_codes.h"
#include "game/moves/player/player_actions.h"
#include "game/moves/player/player_object.h"

#include <iterator>

namespace Kovra
{
namespace
{
/// All that one key does, in different situations.
struct KeyCommand
{
    const char *mName;
    PlayerAction mActions[4]; // the first one again where there are fewer
    bool mIsOpposite = false; // the other way of an action that goes two ways
};

template <class... More>
constexpr KeyCommand On(const char *name, PlayerAction first, More... more)
{
    KeyCommand command = {name, {first, first, first, first}};
    u32 place = 1;
    ((command.mActions[place++] = more), ...);
    return command;
}

constexpr KeyCommand OnOpposite(const char *name, PlayerAction action)
{
    KeyCommand command = On(name, action);
    command.mIsOpposite = true;
    return command;
}
}

static constexpr KeyCommand kCommands[] = {
    On("Forward", PlayerAction::MoveForward),
    OnOpposite("Left", PlayerAction::MoveRight),
    OnOpposite("Backwards", PlayerAction::MoveForward),
    On("Right", PlayerAction::MoveRight),
    On("Sprint", PlayerAction::Fast, PlayerAction::HoldBreath),
    On("Walk", PlayerAction::Slow),
    On("Crouch", PlayerAction::Crouch),
    On("LieDown", PlayerAction::Prone),
    On("Vault", PlayerAction::ContextMove),
    On("Cover", PlayerAction::Cover),
    On("Use", PlayerAction::Interact, PlayerAction::ContextUse, PlayerAction::Pickup, PlayerAction::Search),
    On("Map", PlayerAction::ShowMarkers, PlayerAction::Objectives, PlayerAction::Scoreboard),
    On("Aim", PlayerAction::Aim, PlayerAction::CancelItem),
    On("Fire", PlayerAction::Fire, PlayerAction::FireWeapon),
    On("Reload", PlayerAction::Reload),
    On("Scope", PlayerAction::ToggleScope),
    On("Shoulder", PlayerAction::SwapShoulder),
    On("Binoculars", PlayerAction::ToggleBinoculars),
    On("Rifle", PlayerAction::Rifle),
    On("Pistol", PlayerAction::Pistol),
    On("Grenade", PlayerAction::SelectGrenade),
    On("Mine", PlayerAction::SelectMine),
    On("NextItem", PlayerAction::NextItem),
    On("Throw", PlayerAction::ReadyItem, PlayerAction::UseItem),
};
static_assert(std::size(kCommands) == kKeyCommandCount);

const char *GetKeyCommandName(u32 command)
{
    return kCommands[command].mName;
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

bool IsCommandKeyChosen(u32 command)
{
    return gControlChoice.mKeys[static_cast<u32>(kCommands[command].mActions[0])][kCommands[command].mIsOpposite] != 0;
}

void ResetCommandKeys()
{
    gControlChoice = {};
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

#pragma once

// What belongs to the player on this machine: his keys, his pad and mouse, and how loud it is. The pages of the options
// set it (frontend/screens/player_options.h).
//
// To store something new, write and read it in local_options.cpp and raise kVersion there. Without that, players' old
// files set it to 0.
//
// Main thread.

#include "core/input/key_codes.h"

namespace Kovra
{
class Stream;

struct LocalOptions
{
    static constexpr u32 kKeyCount = 44; // a new command takes this number, and raises it by one
    static constexpr u32 kVolumeCount = 4;
    static constexpr u32 kPadButtonCount = 16;

    LocalOptions();

    u32 mChosenKeys = 0;  // how many of mKeys the player has chosen; for commands that are newer the data's count
    u32 mKeys[kKeyCount]; // by the numbers of the stored commands; kNoInput: none
    f32 mVolumes[kVolumeCount] = {1, 1, 1, 1};

    u32 mPadLayout = 0;
    u8 mPadButtons[kPadButtonCount] = {}; // as ControlChoice has them
    bool mInvertsY = false;
    bool mAcceleratesMouse = true;
    bool mSmoothsMouse = false;
    bool mCentresView = false;
    bool mReloads = true; // by itself
    f32 mSensitivity[2] = {0.5f, 0.5f};
    f32 mAimSensitivity[2] = {0.5f, 0.5f};
};
extern LocalOptions gLocalOptions;

void WriteLocalOptions(const LocalOptions &options, Stream &stream);

enum class OptionsRead : u8
{
    Read,
    OtherOwner,
    Damaged,
};
/// Older versions have less, and leave the rest as it is. Unless the result is Read, all stays.
OptionsRead ReadLocalOptions(LocalOptions &options, Stream &stream);
}

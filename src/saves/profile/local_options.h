#pragma once

// The player's options on this machine: keys, gamepad, mouse and volumes. The options pages set them
// (frontend/screens/player_options.h).
//
// To store a new option, write and read it in local_options.cpp and raise kVersion there. Otherwise players' existing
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

    u32 mChosenKeys = 0;  // how many of mKeys are the player's choice; newer commands have the data's default keys
    u32 mKeys[kKeyCount]; // indexed by the stored commands' numbers; kNoInput: none
    f32 mVolumes[kVolumeCount] = {1, 1, 1, 1};

    u32 mPadLayout = 0;
    u8 mPadButtons[kPadButtonCount] = {}; // values of ControlChoice
    bool mInvertsY = false;
    bool mAcceleratesMouse = true;
    bool mSmoothsMouse = false;
    bool mCentresView = false;
    bool mReloads = true; // automatically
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
/// Files of older versions leave newer options unchanged. All options stay unchanged unless the result is Read.
OptionsRead ReadLocalOptions(LocalOptions &options, Stream &stream);
}

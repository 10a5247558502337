#include "frontend/screens/old_options.h"

#include "core/input/key_codes.h"
#include "core/memory/aligned.h"
#include "core/startup/command_line.h"
#include "core/startup/ini_file.h"
#include "core/startup/user_files.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/format.h"
#include "frontend/screens/profile_options.h"
#include "game/moves/player/control_options.h"
#include "game/moves/player/key_commands.h"
#include "online/profile/cloud_file.h"
#include "online/profile/local_options.h"
#include "online/profile/player_profile.h"
#include "online/profile/profile_files.h"
#include "platform/files/files.h"
#include "play/game_settings.h"
#include "resources/blueprints/input_bindings.h"

namespace Kovra
{
static constexpr char kOptions[] = "Corvane Velmoran 2/Player.ini";
static constexpr char kStatistics[] = "Corvane Velmoran 2/localstats.cld";
static constexpr char kCheckpoint[] = "Corvane Velmoran 2/checkpoint4.cld"; // made with data that are gone

static void ReadControls(const IniFile &file)
{
    const struct
    {
        const char *mKey;
        f32 *mValue;
    } kSliders[] = {
        {"MusicVolume", &gLocalOptions.mVolumes[0]},
        {"EffectsVolume", &gLocalOptions.mVolumes[1]},
        {"SpeechVolume", &gLocalOptions.mVolumes[2]},
        {"VoiceChatVolume", &gLocalOptions.mVolumes[3]},
        {"SensitivityX", &gControlOptions.mSensitivityX},
        {"SensitivityY", &gControlOptions.mSensitivityY},
        {"AimSensitivityX", &gControlOptions.mAimSensitivityX},
        {"AimSensitivityY", &gControlOptions.mAimSensitivityY},
        {"BulletCameras", &gControlOptions.mBulletCams},
    };
    for (const auto &slider : kSliders)
    {
        f32 value;
        if (file.ReadFloat(slider.mKey, value) && value >= 0 && value <= 1)
        {
            *slider.mValue = value;
        }
    }
    file.ReadBool("InvertY", gControlOptions.mInvertY);
    file.ReadBool("AutoCentreView", gControlOptions.mAutoCentreView);
    file.ReadBool("AcceleratesMouse", gControlOptions.mAcceleratesMouse);
    file.ReadBool("SmoothsMouse", gControlOptions.mSmoothsMouse);
    file.ReadBool("Vibration", gControlOptions.mVibrates);
}

static void ReadKeys(const IniFile &file)
{
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        char name[64];
        FormatString(name, sizeof name, "Key.%s", GetKeyCommandName(command));
        u32 key;
        if (file.ReadUnsigned(name, key) && key > 0 && key <= kNoInput)
        {
            SetCommandKey(command, key);
        }
    }
    i32 layout;
    if (file.ReadInt("PadLayout", layout) && layout >= 0 && layout < ControlChoice::kPadLayouts)
    {
        gControlChoice.mPadLayout = layout;
    }
}

static void ReadOptions()
{
    char path[kLongestPath];
    char preset[16];
    IniFile file;
    if (BuildSettingsPath(kOptions, path, sizeof path) && file.Open(path) && file.SelectSection("Player"))
    {
        ReadControls(file);
        ReadKeys(file);
        if (file.ReadText("Difficulty", preset, sizeof preset))
        {
            const NameHash name = HashName(preset);
            gPlayerProfile.mDifficulty = {name, name, name, name};
        }
        KeepProfileOptions();
        ApplyProfileOptions();
    }
}

static void ReadStatistics()
{
    constexpr u32 kLargest = 2048;
    char path[kLongestPath];
    u32 size = 0;
    char *bytes = BuildSettingsPath(kStatistics, path, sizeof path) ? ReadWholeFile(path, kLargest, size) : nullptr;
    if (bytes)
    {
        MemoryStream stream(bytes, size);
        SkipStreamBytes(stream, 8);
        for (StatisticsTable &career : gCareer)
        {
            StatisticsTable table;
            ReadStatsBlock(stream, table);
            career.Merge(table);
        }
        ChangeProfile(ProfileFile::Statistics);
        FreeHeap(bytes);
    }
}

void TakeOverOldOptions()
{
    if (FindCommandLineValue("-user"))
    {
        return;
    }
    ReadOptions();
    ReadStatistics();
    if (!IsProfileChanged())
    {
        return;
    }
    SaveProfile();
    WaitForSavedFiles();
    ReportSavedFiles();
    if (!IsProfileChanged()) // all is written
    {
        for (const char *file : {kOptions, kStatistics, kCheckpoint})
        {
            (void)DeleteSaveFile(file);
        }
    }
}
}

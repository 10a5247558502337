/*
 * Moves display options between a DisplayOptions object and a section of a text file, driven by
 * one table. An entry of kSettings pairs a key with a pointer to a member, and ReadSetting and
 * AddSetting choose the conversion by its kind, so both directions share one list. Reading starts
 * from defaults, puts the file's values over them and then the command line's resolution, and
 * hands the result to the functions in sHooks, which must be set before that to have an effect.
 */
#include "core/startup/settings_file.h"

#include "core/console/registry.h"
#include "core/startup/command_line.h"
#include "core/startup/ini_file.h"
#include "core/startup/user_files.h"
#include "platform/files/files.h"

#include <cstdio>

namespace Kovra
{
namespace
{
constexpr char kFolder[] = "Corvane Velmoran 2/";
constexpr char kFile[] = "Settings.ini";
constexpr char kSection[] = "Display Settings";

constexpr char kOnOff[] = "1 = On, 0 = Off";
constexpr char kDetail[] = "0 = Low, 1 = Medium, 2 = High, 3 = Ultra";
constexpr char kQuality[] = "0 = Off, 1 = Low, 2 = Medium, 3 = High";

// What the machine must have before a setting is read. CanRead compares it with the flags in
// sHooks; writing ignores it.
enum class Needs : u8
{
    Nothing,
    Stereo,
    ComputeShaders,
};

/// One line of the file.
struct Setting
{
    // Tells which member of the union below is set. The constructors choose it by the type of the
    // member pointer, so an entry of the table can't pair a kind with the wrong member.
    enum class Kind : u8
    {
        Signed,
        Bool,
        Unsigned,
        Float,
    };

    // Takes no range: SetResolution later refuses sizes of 0 or less.
    constexpr Setting(const char *key, i32 DisplayOptions::*value) : mKey(key), mKind(Kind::Signed), mSigned(value) {}
    constexpr Setting(const char *key, bool DisplayOptions::*value, const char *comment, Needs needs = Needs::Nothing)
        : mKey(key), mComment(comment), mNeeds(needs), mKind(Kind::Bool), mBool(value)
    {
    }
    constexpr Setting(const char *key, u32 DisplayOptions::*value, u32 least, u32 most, const char *comment,
                      Needs needs = Needs::Nothing)
        : mKey(key), mComment(comment), mNeeds(needs), mKind(Kind::Unsigned), mLeast(least), mMost(most),
          mUnsigned(value)
    {
    }
    constexpr Setting(const char *key, f32 DisplayOptions::*value, f32 mostValue, const char *comment,
                      Needs needs = Needs::Nothing)
        : mKey(key), mComment(comment), mNeeds(needs), mKind(Kind::Float), mMostFloat(mostValue), mFloat(value)
    {
    }

    const char *mKey;
    const char *mComment = nullptr;
    Needs mNeeds = Needs::Nothing;
    Kind mKind;
    // Both ends are allowed. They stay 0 and unused for kinds other than Unsigned.
    u32 mLeast = 0;
    u32 mMost = 0;
    f32 mMostFloat = 0;
    union
    {
        i32 DisplayOptions::*mSigned;
        bool DisplayOptions::*mBool;
        u32 DisplayOptions::*mUnsigned;
        f32 DisplayOptions::*mFloat;
    };
};

// The file gets its lines in this order. A new option of an existing kind needs only an entry
// here.
constexpr Setting kSettings[] = {
    {"Resolution_Width", &DisplayOptions::mWidth},
    {"Resolution_Height", &DisplayOptions::mHeight},
    {"MotionBlur", &DisplayOptions::mMotionBlur, kOnOff},
    {"AmbientOcclusion", &DisplayOptions::mAmbientOcclusion, kOnOff},
    {"VSync", &DisplayOptions::mVerticalSync, kOnOff},
    {"ReduceMouseLag", &DisplayOptions::mReduceMouseLag, kOnOff},
    {"TextureDetail", &DisplayOptions::mTextureDetail, 0, 3, kDetail},
    {"ShadowDetail", &DisplayOptions::mShadowDetail, 0, 3, kDetail},
    {"AntiAliasing", &DisplayOptions::mAntiAliasing, 0, 3, kQuality},
    {"DrawDistance", &DisplayOptions::mDrawDistance, 0, 3, kDetail},
    {"AnisotropicFiltering", &DisplayOptions::mAnisotropicFiltering, 1, 16, "1 = Off, highest value is 16"},
    {"Brightness", &DisplayOptions::mBrightness, 1.0f, "0.0 = None, 1.0 = Full"},
    {"Stereo3D", &DisplayOptions::mStereo, kOnOff, Needs::Stereo},
    {"Stereo3DScoped", &DisplayOptions::mStereoWhenScoped, kOnOff, Needs::Stereo},
    {"Stereo3DStrength", &DisplayOptions::mStereoStrength, 1.2f, "0.0 = None, 1.2 = Full", Needs::Stereo},
    {"ComputeShader", &DisplayOptions::mComputeShaders, "0 = Off, 1 = On", Needs::ComputeShaders},
    {"AdvancedShadows", &DisplayOptions::mAdvancedShadows, 0, 4, kQuality, Needs::ComputeShaders},
    {"Supersampling", &DisplayOptions::mSupersampling, 0, 2, "0 = Off, 1 = 2.25x, 2 = 4.0x"},
};

DisplaySettingsHooks sHooks;

/// Text that grows in a buffer. What doesn't fit is cut.
struct SettingsText
{
    template <class... Arguments>
    void Add(const char *format, Arguments... arguments)
    {
        // snprintf returns the length of the uncut text, so mLength can pass the end for a moment.
        // With 2040 bytes used, adding 20 characters stores 7 and a zero, and mLength goes from
        // 2060 back to 2047. Later calls then have one byte left, just enough for the zero.
        const int length = std::snprintf(mText + mLength, sizeof(mText) - mLength, format, arguments...);
        mLength += static_cast<u32>(length);
        mLength = mLength < sizeof(mText) ? mLength : sizeof(mText) - 1;
    }

    char mText[2048];
    u32 mLength = 0;
};
}

void SetDisplaySettingsHooks(const DisplaySettingsHooks &hooks)
{
    // Replaces all members, including the flag that ApplyStartupResolution registers as a console
    // variable.
    sHooks = hooks;
}

static bool CanRead(const Setting &setting)
{
    return setting.mNeeds == Needs::Nothing || (setting.mNeeds == Needs::Stereo && sHooks.mHasStereo) ||
           (setting.mNeeds == Needs::ComputeShaders && sHooks.mHasComputeShaders);
}

static void ReadSetting(const IniFile &file, const Setting &setting, DisplayOptions &options)
{
    u32 number;
    f32 fraction;
    switch (setting.mKind)
    {
    case Setting::Kind::Signed:
        // The result can be ignored: ReadInt and ReadBool write nothing when they fail, so the
        // default stays.
        file.ReadInt(setting.mKey, options.*setting.mSigned);
        break;
    case Setting::Kind::Bool:
        file.ReadBool(setting.mKey, options.*setting.mBool);
        break;
    case Setting::Kind::Unsigned:
        // Goes through a local because the range can be checked only after the read. TextureDetail
        // = 5 is above 3 and AnisotropicFiltering = 0 is below 1, so both keep their defaults.
        if (file.ReadUnsigned(setting.mKey, number) && number >= setting.mLeast && number <= setting.mMost)
        {
            options.*setting.mUnsigned = number;
        }
        break;
    case Setting::Kind::Float:
        // NaN fails these comparisons, so it is dropped as well.
        if (file.ReadFloat(setting.mKey, fraction) && fraction >= 0 && fraction <= setting.mMostFloat)
        {
            options.*setting.mFloat = fraction;
        }
        break;
    }
}

static void AddSetting(SettingsText &text, const Setting &setting, const DisplayOptions &options)
{
    if (setting.mComment)
    {
        // The # at the front makes IniFile skip the line as a comment.
        text.Add("###### %s ###### \r\n", setting.mComment);
    }
    text.Add("%s = ", setting.mKey);
    switch (setting.mKind)
    {
    case Setting::Kind::Signed:
        text.Add("%d", options.*setting.mSigned);
        break;
    case Setting::Kind::Bool:
        text.Add("%d", options.*setting.mBool ? 1 : 0);
        break;
    case Setting::Kind::Unsigned:
        text.Add("%u", options.*setting.mUnsigned);
        break;
    case Setting::Kind::Float:
        text.Add("%.6f", static_cast<f64>(options.*setting.mFloat));
        break;
    }
    text.Add("\r\n\r\n");
}

/// Gets the path relative to the folder of the player's files.
static void GetSettingsPath(char (&path)[64])
{
    // BuildSettingsPath adds the benchmark's own folder, so only the normal path needs one here.
    // The longer result has 19 + 12 characters and fits.
    std::snprintf(path, sizeof(path), "%s%s", IsBenchmarkFolderUsed() ? "" : kFolder, kFile);
}

static bool OpenSettings(IniFile &file)
{
    char relativePath[64];
    char path[kLongestPath];
    GetSettingsPath(relativePath);
    return BuildSettingsPath(relativePath, path, sizeof(path)) && file.Open(path);
}

static void OverrideResolution(DisplayOptions &options)
{
    const StartupOptions &startup = GetStartupOptions();
    if (startup.mHasResolution)
    {
        options.mWidth = startup.mWidth;
        options.mHeight = startup.mHeight;
    }
}

static bool SetResolution(const DisplayOptions &options)
{
    // A size that was never set is still 0 and stops here, before the hook is called.
    return options.mWidth > 0 && options.mHeight > 0 && sHooks.mSetResolution &&
           sHooks.mSetResolution(options.mWidth, options.mHeight);
}

bool ReadDisplaySettingsFile(DisplayOptions &options)
{
    // Clears what the caller passed in, so that mResetDefaults starts from the struct's own
    // defaults.
    options = {};
    if (sHooks.mResetDefaults)
    {
        sHooks.mResetDefaults(options);
    }
    IniFile file;
    const bool isOpen = OpenSettings(file);
    // Also null if the file couldn't be opened, so isOpen matters only for the choice below.
    const bool hasSettings = file.SelectSection(kSection) != nullptr;
    if (hasSettings)
    {
        for (const Setting &setting : kSettings)
        {
            if (CanRead(setting))
            {
                ReadSetting(file, setting, options);
            }
        }
        OverrideResolution(options);
    }
    // Without a file, defaults are applied only for the benchmark. A file that lacks the section
    // applies nothing.
    if (sHooks.mApply && (hasSettings || (!isOpen && IsBenchmarkFolderUsed())))
    {
        sHooks.mApply(options);
    }
    // Runs even without a file, with the size that mResetDefaults may have set.
    return SetResolution(options);
}

bool WriteDisplaySettingsFile(const DisplayOptions &options)
{
    SettingsText text;
    text.Add("#################################\r\n[%s]\r\n", kSection);
    for (const Setting &setting : kSettings)
    {
        // CanRead isn't asked: options that this machine doesn't read are written too, with their
        // current values.
        AddSetting(text, setting, options);
    }
    char path[64];
    GetSettingsPath(path);
    return WriteSaveFile(text.mLength, text.mText, path);
}

void ApplyStartupResolution()
{
    RegisterBoolVariable(u"Render.VAR.DX11Mode", &sHooks.mHasComputeShaders);
    IniFile file;
    if (OpenSettings(file) && file.SelectSection(kSection))
    {
        // Only the size is used. It starts at 0, so a key missing from the file makes
        // SetResolution do nothing unless the command line gives a size.
        DisplayOptions options;
        file.ReadInt("Resolution_Width", options.mWidth);
        file.ReadInt("Resolution_Height", options.mHeight);
        OverrideResolution(options);
        SetResolution(options);
    }
}
}

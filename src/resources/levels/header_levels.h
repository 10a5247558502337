#pragma once

// Levels of content packs can come with a header file, "ENVS\...\*.hdr", that says what the blueprints say about the
// game's own: who shows a level looks for its header first, by the hash that is also the name of its blueprint.
//
// LoadEnvironmentHeaders (files/content_packs.h) loads the files. Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "resources/levels/game_modes.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// The picture of a level that players open, and which part of the world it shows.
struct HudMap
{
    bool mUsesFirstImage = true; // of the two on the map's page
    f32 mRight = 0, mBottom = 0, mLeft = 0, mTop = 0;
    f32 mTuning = 300; // stored with the others, no use is known
    f32 mPanStep = 10, mZoomStep = 10;
};

struct HeaderLevel
{
    /// In the current language. Null when there is none.
    const char16_t *GetTitle() const { return mTitle.GetData(); }
    const char16_t *GetDescription() const { return mDescription.GetData(); }

    NameHash mKey = 0;
    DynamicString mName;
    DynamicArray<char16_t> mTitle;
    DynamicArray<char16_t> mDescription;
    DynamicString mFolder; // below "envs\"
    DynamicString mFileName;
    GameMode mMode = GameMode::CoopCampaign;
    u32 mGroup = 0; // 0 to 31
    // For the loading screen.
    NameHash mLoadouts[2] = {};
    NameHash mDialogueEvent = 0;
    HudMap mMap;
};

/// The header of a level. Null when it has none.
const HeaderLevel *FindKeyedTextRecord(NameHash key);

/// From the last that was read to the first. Null when there are no more.
const HeaderLevel *GetHeaderLevel(u32 index);
u32 GetHeaderLevelCount();

/// "envs\<folder>\<name>.pc". False also when it doesn't fit.
[[nodiscard]] bool GetHeaderLevelPath(NameHash key, char *path, u32 size);

/// They can be loaded again then.
void ClearHeaderLevels();

/// The first header of a key stays.
bool ReadHeaderLevelChunk(const ChunkHeader &header, Stream &stream);

struct HeaderLevelText
{
    u32 mLanguage;
    const char16_t *mTitle;       // up to 127 characters
    const char16_t *mDescription; // up to 999
};
void WriteHeaderLevelChunk(Stream &stream, const HeaderLevel &level, Span<const HeaderLevelText> texts);
}

#pragma once

// Levels of content packs can come with a header file, "ENVS\...\*.hdr". It has their briefing and the area of the
// HUD's map, and lists them on the page of challenges. To be among the campaign's missions, they need an entry and a
// blueprint too (level_catalogue.h).
//
// LoadEnvironmentHeaders (files/content_packs.h) loads the files. Main thread.

#include "core/containers/dynamic_array.h"
#include "core/containers/dynamic_string.h"
#include "resources/levels/game_modes.h"

namespace Kovra
{
class Stream;
struct ChunkHeader;

/// The map image of a level, and the area of the world that it shows.
struct HudMap
{
    bool mUsesFirstImage = true; // of the two images on the map's page
    f32 mRight = 0, mBottom = 0, mLeft = 0, mTop = 0;
    f32 mTuning = 300; // stored with the others, purpose unknown
    f32 mPanStep = 10, mZoomStep = 10;
};

struct HeaderLevel
{
    /// Return the text in the current language, or null if there is none.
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

/// Returns the header of a level, or null if it has none.
const HeaderLevel *FindKeyedTextRecord(NameHash key);

/// Returns a header by index, from the last one read to the first. Returns null if there are no more.
const HeaderLevel *GetHeaderLevel(u32 index);
u32 GetHeaderLevelCount();

/// Writes "envs\<folder>\<name>.pc". Returns false if there is no such header, or if the path doesn't fit.
[[nodiscard]] bool GetHeaderLevelPath(NameHash key, char *path, u32 size);

/// Releases all headers. They can be loaded again afterwards.
void ClearHeaderLevels();

/// If two headers have the same key, the first one stays.
bool ReadHeaderLevelChunk(const ChunkHeader &header, Stream &stream);

struct HeaderLevelText
{
    u32 mLanguage;
    const char16_t *mTitle;       // up to 127 characters
    const char16_t *mDescription; // up to 999
};
void WriteHeaderLevelChunk(Stream &stream, const HeaderLevel &level, Span<const HeaderLevelText> texts);
}

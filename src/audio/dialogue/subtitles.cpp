#include "audio/dialogue/subtitles.h"

#include "audio/dialogue/dialogue_data.h"
#include "core/time/frame_timer.h"
#include "play/subtitle.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace Kovra
{
namespace
{
constexpr u32 kMostLetters = 511;
constexpr char16_t kDivider = u'|';

struct Subtitle
{
    NameHash mLine = 0;
    EntityId mSpeaker = kNoEntity;
    char16_t mText[kMostLetters + 1] = {}; // empty: none
    u32 mLength = 0;
    f32 mDuration = 0; // seconds
    f32 mElapsed = 0;
    bool mGoesByItself = false;
};
}

static Subtitle sSubtitle;

void ShowSubtitle(const DialogueLine &line, EntityId speaker, f32 seconds, bool staysForItsTime)
{
    constexpr f32 kLeast = 2.5f;
    const char16_t *text = line.GetText();
    sSubtitle = {.mLine = line.mName,
                 .mSpeaker = speaker,
                 .mDuration = std::max(seconds, kLeast),
                 .mGoesByItself = staysForItsTime};
    sSubtitle.mLength = static_cast<u32>(std::min<size_t>(std::char_traits<char16_t>::length(text), kMostLetters));
    std::copy_n(text, sSubtitle.mLength, sSubtitle.mText);
}

void EndSubtitle(NameHash line)
{
    sSubtitle.mGoesByItself |= sSubtitle.mLine == line;
}

void ClearSubtitle(NameHash line)
{
    if (sSubtitle.mLine == line)
    {
        ResetSubtitle();
    }
}

void ResetSubtitle()
{
    sSubtitle = {};
    SetSubtitle(u"");
}

/// Shows the part of the subtitle that is due.
static void ShowPart()
{
    const u32 place = static_cast<u32>(
        std::lround(static_cast<f32>(sSubtitle.mLength) * std::min(sSubtitle.mElapsed / sSubtitle.mDuration, 1.0f)));
    u32 start = std::min(place, sSubtitle.mLength - 1);
    while (start > 0 && sSubtitle.mText[start - 1] != kDivider)
    {
        --start;
    }
    while (sSubtitle.mText[start] == kDivider)
    {
        ++start;
    }
    const char16_t *first = sSubtitle.mText + start;
    const char16_t *end =
        std::find(first, static_cast<const char16_t *>(sSubtitle.mText + sSubtitle.mLength), kDivider);
    SetSubtitle(std::u16string(first, end).c_str());
}

void UpdateSubtitle()
{
    if (sSubtitle.mLength == 0)
    {
        return;
    }
    sSubtitle.mElapsed += gFrameTimer.mScaledFrameTime;
    if (sSubtitle.mGoesByItself && sSubtitle.mElapsed >= sSubtitle.mDuration)
    {
        return ResetSubtitle();
    }
    ShowPart();
}
}

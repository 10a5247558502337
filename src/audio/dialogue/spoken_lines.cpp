#include "audio/dialogue/spoken_lines.h"

#include "audio/sounds/play_sound.h"
#include "audio/sounds/sound_events.h"
#include "core/time/frame_timer.h"
#include "entity/messages/system_messages.h"
#include "play/subtitle.h"
#include "resources/data_names.h"
#include "resources/text/text_tables.h"

#include <algorithm>
#include <string>

namespace Kovra
{
// Seconds
static constexpr f32 kSilence = 1.5f; // before the whistle: what the line is about is seen or heard first
static constexpr f32 kWhistle = 0.6f;
static constexpr f32 kShortestLine = 2.5f;

static constexpr u32 kMostLines = 4;

static NameHash sLines[kMostLines]; // the first one is being said
static u32 sCount;
static f32 sTime; // seconds since its turn came

static const char16_t *FindLine(NameHash line)
{
    return FindText(HashName(Names::kSpokenTexts), line);
}

static f32 GetReadingTime(const char16_t *text)
{
    constexpr f32 kLettersInSecond = 12;
    return std::max(static_cast<f32>(std::char_traits<char16_t>::length(text)) / kLettersInSecond, kShortestLine);
}

void SpeakLine(NameHash line)
{
    if (sCount < kMostLines && FindLine(line))
    {
        sTime = sCount > 0 ? sTime : 0;
        sLines[sCount++] = line;
    }
}

void ForgetLine(NameHash line)
{
    const u32 waiting = sTime > kSilence ? 1 : 0;
    if (sCount > waiting)
    {
        sCount = static_cast<u32>(std::remove(sLines + waiting, sLines + sCount, line) - sLines);
    }
}

void UpdateSpokenLines()
{
    const char16_t *text = sCount > 0 ? FindLine(sLines[0]) : nullptr;
    if (!text)
    {
        return;
    }
    const f32 before = sTime;
    sTime += gFrameTimer.mScaledFrameTime;
    if (before < kSilence && sTime >= kSilence)
    {
        PlaySound({.mEvent = FindSoundEvent(HashName(Names::kWhistleSound))});
    }
    const f32 start = kSilence + kWhistle;
    if (sTime >= start + GetReadingTime(text))
    {
        std::copy(sLines + 1, sLines + sCount, sLines);
        --sCount;
        sTime = 0;
    }
    SetSubtitle(sTime >= start ? text : u"");
}

void ResetSpokenLines()
{
    sCount = 0;
    sTime = 0;
    SetSubtitle(u"");
}

static bool PlayLine(const EntityMessage &message)
{
    if (const auto *line = message.GetPayload<KeyValuePayload>())
    {
        SpeakLine(line->mKey);
    }
    return true;
}

static bool CancelSubtitle(const EntityMessage &)
{
    ResetSpokenLines();
    return true;
}

void StartSpokenLines()
{
    ResetSpokenLines();
    SetEngineMessageHandler(MessageId::PlayLine, PlayLine);
    SetEngineMessageHandler(MessageId::PlayLineOfSender, PlayLine);
    SetEngineMessageHandler(MessageId::CancelSubtitle, CancelSubtitle);
}
}

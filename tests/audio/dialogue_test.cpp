#include "animation/facial_animation.h"
#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/dialogue/spoken_lines.h"
#include "core/streams/record_fields.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "play/subtitle.h"
#include "render/models/model_sounds.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/state_chunks.h"
#include "tests/audio/sound_fixture.h"
#include "tests/render/model_fixture.h"

namespace Kovra
{
namespace
{
/// Lines last for 0.2 s and can be read for as long as their text takes. The type's whistle takes 0.1 s.
class Dialogue : public SoundFixture
{
protected:
    static constexpr f32 kVoice = 0.25f;

    void SetUp() override
    {
        SoundFixture::SetUp();
        AddEvent("whistle", {AddSample("pipe", 0.125f, 10)});
        AddWave("voice", MakeConstant(kVoice, 20 * kAudioPassFrames), false);
        ChunkFileWriter file;
        DialogueTypeSettings type;
        type.mFlags = DialogueTypeSettings::HeardEverywhere | DialogueTypeSettings::LastsAsLongAsItsText;
        type.mIntroSound = HashName("whistle");
        WriteDialogueType(file, "default", type, "master", {});
        Load(file);
    }

    static void AddLine(const char *name, const char16_t *text, u32 speakerKey = 0)
    {
        DialogueLine line;
        line.mSpeakerKey = speakerKey;
        line.mWave = HashName("voice");
        line.mAnimation = kSpeechFaceClip;
        for (; *text; ++text)
        {
            line.mText.GrowAndAppend(*text);
        }
        ChunkFileWriter file;
        WriteDialogueLine(file, name, line);
        Load(file);
    }

    /// Says these lines.
    static ::Kovra::DialogueEvent *AddTalk(const char *name, std::initializer_list<const char *> lines,
                                           ::Kovra::DialogueEvent::Selection selection, u8 priority = 100)
    {
        ::Kovra::DialogueEvent event;
        event.mSelection = selection;
        event.mPriority = priority;
        for (const char *line : lines)
        {
            event.mEntries.GrowAndAppend({.mLine = HashName(line), .mPauseAfter = 0.5f, .mWeight = 1});
        }
        ChunkFileWriter file;
        WriteDialogueEvent(file, name, event);
        Load(file);
        return FindDialogueEvent(HashName(name));
    }

    std::u16string Read(f32 seconds = 0)
    {
        RunFrames(static_cast<u32>(std::lround(seconds / kFrameSeconds)) + 1);
        return GetSubtitle();
    }
};
using Selection = ::Kovra::DialogueEvent::Selection;
}

TEST_F(Dialogue, IsSaidInTurnWithATextThatCanBeRead)
{
    AddLine("a", u"Who is there?");                                    // 1.1 s, so at least 2.5
    AddLine("b", u"Nobody.|Only the wind, and the mist on the road."); // 4.3 s
    ::Kovra::DialogueEvent *talk = AddTalk("talk", {"a", "b"}, Selection::All);
    DialogueHandle handle = kNoDialogue;
    StartDialogueEvent({.mEvent = talk}, &handle);
    EXPECT_EQ(Read(), u"") << "the whistle";
    EXPECT_EQ(Read(0.2f), u"Who is there?");
    EXPECT_EQ(Read(1.5f), u"Who is there?") << "after the voice";
    EXPECT_EQ(Read(0.4f), u"Nobody.") << "the other has begun";
    EXPECT_EQ(Read(1.4f), u"Only the wind, and the mist on the road.");
    EXPECT_TRUE(IsDialoguePlaying(handle));
    Read(4);
    EXPECT_FALSE(IsDialoguePlaying(handle));
    EXPECT_EQ(Read(), u"");
    StopDialogue(&handle);

    // One after the other, and then from the start.
    ::Kovra::DialogueEvent *turns = AddTalk("turns", {"a", "b"}, Selection::InTurn);
    for (const i32 expected : {0, 1, 0, 1})
    {
        EXPECT_EQ(ChooseEventLine(*turns), expected);
    }
}

TEST_F(Dialogue, NobodySaysTwoThingsAtOnceAndTheMoreImportantOneStays)
{
    AddLine("a", u"A");
    AddLine("b", u"B");
    ::Kovra::DialogueEvent *usual = AddTalk("usual", {"a"}, Selection::InTurn);
    ::Kovra::DialogueEvent *urgent = AddTalk("urgent", {"b"}, Selection::InTurn, 120);
    constexpr EntityId kSomebody = 7, kOther = 8;
    DialogueHandle first, second, third;
    StartDialogueEvent({.mEvent = usual, .mSpeaker = kSomebody}, &first);
    StartDialogueEvent({.mEvent = urgent, .mSpeaker = kSomebody}, &second);
    EXPECT_FALSE(IsDialoguePlaying(first)) << "broken off";
    StartDialogueEvent({.mEvent = usual, .mSpeaker = kSomebody}, &first);
    EXPECT_EQ(first, kNoDialogue) << "refused";
    StartDialogueEvent({.mEvent = usual, .mSpeaker = kOther}, &third);
    EXPECT_TRUE(IsDialoguePlaying(second) && IsDialoguePlaying(third));
    EXPECT_TRUE(IsSpeakerTalking(kOther));
    StopSpeakerDialogue(kOther);
    EXPECT_FALSE(IsSpeakerTalking(kOther));
    EXPECT_TRUE(IsSpeakerTalking(kSomebody));

    // Single lines: six at a time.
    StopAllDialogue();
    for (EntityId speaker = 10; speaker < 17; ++speaker)
    {
        PlayDialogueLine({.mLine = FindDialogueLine(HashName("a")), .mSpeaker = speaker}, &first);
        EXPECT_EQ(first != kNoDialogue, speaker < 16) << speaker;
    }
}

TEST_F(Dialogue, IsNotRepeatedTooSoonUnlessTheTimeBeginsAnew)
{
    AddLine("a", u"A");
    ::Kovra::DialogueEvent *talk = AddTalk("talk", {"a"}, Selection::InTurn);
    talk->mLeastInterval = 60;
    DialogueHandle handle;
    const auto isSaid = [&]
    {
        StopAllDialogue();
        StartDialogueEvent({.mEvent = talk}, &handle);
        return handle != kNoDialogue;
    };
    gFrameTimer.mScaledTime = 1000;
    EXPECT_TRUE(isSaid());
    gFrameTimer.mScaledTime = 1050;
    EXPECT_FALSE(isSaid());
    gFrameTimer.mScaledTime = 1060;
    EXPECT_TRUE(isSaid());
    RestartGameTime();
    EXPECT_TRUE(isSaid());
}

TEST_F(Dialogue, OfTheMissionWaitsAndIsSavedWhenNobodyHoldsIt)
{
    AddLine("a", u"First");
    AddLine("b", u"Second");
    AddLine("c", u"Warning");
    AddTalk("a", {"a"}, Selection::InTurn);
    AddTalk("b", {"b"}, Selection::InTurn);
    AddTalk("c", {"c"}, Selection::InTurn, 120);
    SpeakLine(HashName("a"));
    EXPECT_EQ(Read(1.4f), u"");
    EXPECT_EQ(Read(0.4f), u"First");
    SpeakLine(HashName("b"));
    SpeakLine(HashName("c"));
    SpeakLine(HashName("no such line"));
    EXPECT_EQ(Read(1), u"First");
    EXPECT_EQ(Read(3), u"Warning");
    ForgetLine(HashName("b"));
    EXPECT_EQ(Read(5), u"") << "too late for it";

    StartDialogueEvent({.mEvent = FindDialogueEvent(HashName("b"))});
    EXPECT_EQ(Read(0.3f), u"Second");
    FixedBufferStream state(1 << 20);
    ASSERT_TRUE(WriteState(state));
    ResetSpokenLines();
    EXPECT_EQ(Read(), u"");
    ASSERT_TRUE(ReadState(state));
    EXPECT_EQ(Read(0.3f), u"Second") << "from its start";
    SetSubtitlesWanted(false, true);
    EXPECT_EQ(Read(), u"");
    SetSubtitlesWanted(true, true);
}

TEST_F(Dialogue, MovesTheFaceOfItsSpeakerForAsLongAsItLasts)
{
    constexpr EntityId kSomebody = 7;
    RegisterFaces();
    ChunkFileWriter file;
    FacialClip speech;
    speech.mLength = 1;
    WriteFacialClip(file, kSpeechFaceClip, speech);
    Load(file);
    AddLine("a", u"He says this for more than two seconds.");
    ::Kovra::DialogueEvent *event = AddTalk("a", {"a"}, Selection::InTurn);
    AnimationTree tree;
    FacialAnimation own(tree, 0, kSomebody), other(tree, 0, kSomebody + 1);
    const auto moves = [](FacialAnimation &face)
    {
        const bool isFree = face.AddEntry(kSpeechFaceClip, true);
        if (isFree)
        {
            face.RemoveEntry(kSpeechFaceClip);
        }
        return !isFree;
    };
    StartDialogueEvent({.mEvent = event, .mSpeaker = kSomebody});
    Read(0.3f);
    EXPECT_TRUE(moves(own));
    EXPECT_FALSE(moves(other));
    Read(4);
    EXPECT_FALSE(moves(own));

    StartDialogueEvent({.mEvent = event, .mSpeaker = kSomebody});
    Read(0.3f);
    {
        FacialAnimation played(tree, 0, kSomebody); // by somebody else, who then goes
        EXPECT_EQ(FindFace(kSomebody), &played);
    }
    StopSpeakerDialogue(kSomebody);
    EXPECT_FALSE(moves(own));
    ClearFaces();
}

TEST_F(Dialogue, OfAClipEndsWithItsModel)
{
    constexpr u32 kEvent = 7;
    StartModels();
    ASSERT_TRUE(LoadModel(MakePole().GetDesc("pole")));
    AddLine("a", u"He says this for more than two seconds.");
    AddTalk("a", {"a"}, Selection::InTurn);
    ASSERT_TRUE(
        FindModelResource(HashName("pole"))->mSounds.GrowAndAppend({.mId = kEvent, .mDialogue = HashName("a")}));
    for (const bool isRanged : {false, true})
    {
        ModelInstance model(HashName("pole"));
        isRanged ? TouchRangedAnimationSound(model, kEvent, nullptr, 0)
                 : PlayModelEventSound(model, kEvent, nullptr, {}, 0);
        EXPECT_NE(Read(0.3f), u"") << isRanged;
        UpdateModelSoundEmitters(model);
        EXPECT_NE(model.mSounds, nullptr) << "he still speaks";
        StopAllAnimationSounds(model);
        EXPECT_EQ(Read(0.1f), u"") << isRanged;
    }
    ClearModels();
}

TEST_F(Dialogue, EventsOfAllVersionsAreRead)
{
    AddLine("a", u"A");
    for (u32 version = 0; version <= 9; ++version)
    {
        const std::string name = "old" + std::to_string(version);
        const bool hasRules = version >= 1 && version <= 6;
        ChunkFileWriter file;
        BeginChunk(file, ChunkCode("DLEV"), version, 0);
        WriteStreamString(file, name.c_str());
        WriteStreamU32(file, u32(Selection::InTurn));
        WriteStreamF32(file, 3);
        for (const u8 value : {u8(50), u8(70), u8(0)})
        {
            WriteStreamU8(file, value);
        }
        const u32 rules = hasRules ? 2 : 0;
        if (hasRules)
        {
            WriteStreamU32(file, rules);
        }
        for (u32 i = 0; i < rules; ++i)
        {
            WriteStreamU32(file, 1);
            WriteStreamString(file, "when he is seen");
            EventLinkSet links;
            links.AddLink(MessageId::SetInputOn, 5, WordPayload{9});
            WriteRecord(file, links);
        }
        for (u32 i = 0; hasRules && i < (version >= 4 ? 2u : 1u); ++i)
        {
            WriteStreamU32(file, 0);
        }
        WriteStreamU32(file, 1);
        WriteStreamU32(file, HashName("a"));
        for (u32 i = 0; version < 8 && i < 1; ++i)
        {
            WriteStreamU32(file, 0);
        }
        WriteStreamF32(file, 0.5f);
        WriteStreamU8(file, 9);
        for (u32 i = 0; hasRules && i < (version >= 2 ? 2u : 1u); ++i)
        {
            WriteStreamU32(file, 0);
        }
        if (version >= 3)
        {
            WriteStreamString(file, "");
        }
        WriteStreamString(file, "");
        if (version >= 6)
        {
            WriteStreamU32(file, HashName("shout"));
        }
        for (u32 i = 0; version >= 9 && i < 2; ++i)
        {
            WriteStreamF32(file, f32(i + 1));
        }
        EndChunk(file);
        Load(file);
        const ::Kovra::DialogueEvent *event = FindDialogueEvent(HashName(name.c_str()));
        ASSERT_TRUE(event) << version;
        ASSERT_EQ(event->mEntries.GetCount(), 1u) << version;
        EXPECT_EQ(event->mEntries[0].mLine, HashName("a")) << version;
        EXPECT_EQ(event->mEntries[0].mWeight, 9) << version;
        EXPECT_EQ(event->mType, version >= 6 ? HashName("shout") : kDefaultDialogueType) << version;
        EXPECT_EQ(event->mMostDelay, version >= 9 ? 2 : 0) << version;
    }
}
}

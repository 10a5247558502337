#include "core/console/lines.h"
#include "core/streams/maths_io.h"
#include "gui/core/animation.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/gui/gui_fixture.h"

#include <algorithm>

namespace Kovra
{
using Bytes = std::vector<u8>;

class GUIRecords : public GUIFixture
{
protected:
    void SetUp() override
    {
        GUIFixture::SetUp();
        sFaults.clear();
        SetChunkFaultObserver([](const ChunkFault &fault) { sFaults += std::string(fault.mReason) + "; "; });
    }

    void TearDown() override
    {
        SetChunkFaultObserver(nullptr);
        GUIFixture::TearDown();
    }

    template <class Write>
    static Bytes WriteFile(Write &&write)
    {
        ChunkFileWriter file;
        write(file);
        const Span<const u8> data = file.Finish();
        return Bytes(data.begin(), data.end());
    }

    static void ReadFile(const Bytes &file)
    {
        MemoryStream stream(file.data(), static_cast<u32>(file.size()));
        ReadChunks(stream, "test.gui");
    }

    /// Reads the page back and expects the same bytes from it.
    static void ExpectSameAgain(const MenuPage &page)
    {
        const u32 id = page.GetId();
        const Bytes first = WriteFile([&](Stream &file) { WritePageChunk(file, page); });
        ReleaseMenuPage(id);
        ReadFile(first);
        EXPECT_EQ(sFaults, "");
        const MenuPage *again = FindMenuPage(id);
        ASSERT_TRUE(again);
        EXPECT_EQ(first, WriteFile([&](Stream &file) { WritePageChunk(file, *again); })) << page.GetName();
    }

    static inline std::string sFaults;
};

TEST_F(GUIRecords, PagesAreWrittenTheSameAfterReading)
{
    const TestTypes types;
    MenuPage &page = AddPage("Page");
    FillCommonRecord(page);
    page.mPageFlags = kAllowBack | kFillScreen;
    page.mDesignSize = {1280, 720};
    page.mPriority = -5;
    page.mModal = true;
    page.mClearColour = {1, 2, 3, 4};
    Append(page.mChildPages, 11u);
    Append(page.mPreferredFocus, 12u);
    SetCommand(page.mUpdateCommand, "Test.Log", "update");
    TestButton &button = AddButton(page, "Button", {{1, 2}, {3, 4}});
    FillCommonRecord(button);
    button.mNeighbours[GUIWidget::Down] = 5;
    button.mFocusableWhenHidden = true;
    SetCommand(button.mRollOnCommand, "Test.Log", "on");
    Add<TestPicture>(button, "Picture", {{0, 0}, {5, 5}}).mClipToParent = true;
    ExpectSameAgain(page);
}

TEST_F(GUIRecords, EveryTypeIsWrittenTheSameAfterReading)
{
    for (const ObjectType &type : GetObjectTypes())
    {
        if (type.mName && type.mType != GUIType::MenuPage)
        {
            MenuPage &page = AddPage(type.mName);
            GUIObject *object = CreateGUIObject(type.mType, {{1, 1}, {9, 9}});
            object->SetObjectId(object->GetNameHash());
            FillCommonRecord(*object);
            page.AddChild(object);
            ExpectSameAgain(page);
        }
    }
}

TEST_F(GUIRecords, AnimationsAreWrittenTheSameAfterReading)
{
    GUIAnimation animation;
    animation.mType = GUIPropertyType::Position;
    animation.mValueType = 3;
    for (const f32 time : {0.0f, 1.0f})
    {
        Append(animation.mKeyTimes, time);
        Append(animation.mKeyValues, time * 10);
        Append(animation.mKeyValues, time * 20);
    }
    animation.mLength = 2;
    animation.mFlags = GUIAnimation::Interpolate;
    animation.mVariable.SetBindingName("A.B");
    GUIEventAction action;
    action.mEvent = kEventShown;
    action.mActions = kActionPlay;
    Append(animation.mEvents.mEntries, std::move(action));

    const auto write = [](const GUIAnimation &written)
    {
        return WriteFile(
            [&](Stream &file)
            {
                const NamedAnimation named[] = {{"Slide", &written}};
                WriteAnimationsChunk(file, named);
            });
    };
    const Bytes first = write(animation);
    ReadFile(first);
    const GUIAnimation *again = FindGUIAnimation(HashName("Slide"));
    ASSERT_TRUE(again);
    EXPECT_EQ(first, write(*again));

    // If names repeat, the first animation stays.
    animation.mLength = 5;
    ReadFile(write(animation));
    EXPECT_EQ(FindGUIAnimation(HashName("Slide")), again);
    EXPECT_EQ(again->mLength, 2);
    EXPECT_EQ(sFaults, "");
}

TEST_F(GUIRecords, DamagedPageIsLeftOutWhole)
{
    const TestTypes types;
    MenuPage &bad = AddPage("Bad");
    AddButton(bad, "Inner", {{0, 0}, {9, 9}});
    MenuPage &good = AddPage("Good");
    Bytes file = WriteFile(
        [&](Stream &stream)
        {
            WritePageChunk(stream, bad);
            WritePageChunk(stream, good);
        });
    // The type of the button's picture.
    const u8 type[] = {0xEA, 0x03, 0, 0};
    const auto place = std::search(file.begin(), file.end(), type, type + 4);
    ASSERT_NE(place, file.end());
    *place = 0xFF;
    ResetGUIState();
    ReadFile(file);
    EXPECT_FALSE(FindMenuPage(HashName("Bad")));
    EXPECT_TRUE(FindMenuPage(HashName("Good")));
    EXPECT_FALSE(FindGUIWidget(HashName("Inner")));

    ConsoleLine line;
    ASSERT_TRUE(GetConsoleLine(GetConsoleLineCount() - 1, line));
    EXPECT_EQ(std::u16string(line.mText),
              u"test.gui: page 'Bad' is left out, in 'Inner': an object of an unknown type");

    // The version of the chunk, then that of the page.
    const Bytes whole = WriteFile([](Stream &stream) { WritePageChunk(stream, AddPage("New")); });
    ResetGUIState();
    for (const u32 offset : {16u, 24u})
    {
        file = whole;
        file[offset] = 99;
        const u32 lines = GetConsoleLineCount();
        ReadFile(file);
        EXPECT_FALSE(FindMenuPage(HashName("New")));
        ASSERT_EQ(GetConsoleLineCount(), lines + 1);
        ASSERT_TRUE(GetConsoleLine(lines, line));
        EXPECT_EQ(std::u16string(line.mText),
                  u"test.gui: page 'New' is left out, in 'New': the page is newer than this program");
    }
}

namespace
{
/// Differences between old common records.
struct OldRecord
{
    u32 mVersion;
    u32 mFlags = 0;
    u32 mAlign = 0;
    u32 mBlendMode = 1;
};

void WriteOldCommonRecord(Stream &stream, const OldRecord &record)
{
    const u32 version = record.mVersion;
    const auto words = [&](u32 count, u32 value = 0)
    {
        for (; count > 0; --count)
        {
            WriteStreamU32(stream, value);
        }
    };
    words(1, version);
    WriteStreamString(stream, "Old");
    WriteVector4(stream, {1, 1, 1, 1});
    WriteStreamU32(stream, 40); // x as a whole number
    WriteStreamF32(stream, 50); // y as a float
    words(1);
    words(1, HashName("Old"));
    words(1, record.mFlags);
    words(version == 0 ? 2 : 1);
    words(1, record.mBlendMode);
    words(version >= 2 && version <= 8 ? 2 : 0);
    words(version == 3 ? 2 : version >= 4 ? 4 : 0);
    if (version >= 10)
    {
        WriteRecord(stream, GUIConditionList());
    }
    words(version >= 6 ? 1 : 0);
    words(version >= 8 ? 1 : 0);
    if (version == 12)
    {
        WriteStreamString(stream, "unused");
        WriteStreamString(stream, "unused too");
    }
    words(version >= 13 ? 1 : 0);
    if (version == 14)
    {
        words(1);
        words(1, record.mAlign);
    }
}
}

TEST_F(GUIRecords, OldRecordsMeanWhatTheyMeant)
{
    const struct
    {
        OldRecord mRecord;
        u32 mFlags;
        GUIObject::Anchor mAnchorX, mAnchorY;
        u32 mBlendMode = 1;
    } kCases[] = {
        {{0}, 0, GUIObject::Anchor::Near, GUIObject::Anchor::Near},
        {{4, kStateHighlighted}, kStateHighlighted | kStateEditing, GUIObject::Anchor::Near, GUIObject::Anchor::Near},
        {{4, 0, 0, 13}, 0, GUIObject::Anchor::Near, GUIObject::Anchor::Near, 5},
        {{12, kOldStretch}, 0, GUIObject::Anchor::Scaled, GUIObject::Anchor::Scaled},
        {{14, kOldAlign, 0x2}, kOldAlign, GUIObject::Anchor::Centre, GUIObject::Anchor::Near},
    };
    for (const auto &test : kCases)
    {
        MemoryStream stream;
        WriteOldCommonRecord(stream, test.mRecord);
        stream.SetPosition(0);
        TestPicture picture;
        picture.mFlags = 0;
        RecordFields fields(stream, true);
        picture.GUIObject::TransferFields(fields, 0);
        EXPECT_FALSE(stream.HasFailed()) << test.mRecord.mVersion;
        EXPECT_EQ(stream.GetBytesLeft(), 0u) << test.mRecord.mVersion;
        EXPECT_EQ(picture.mDesignRect.mMin, (Vector2{40, 50}));
        EXPECT_EQ(picture.mFlags, test.mFlags) << test.mRecord.mVersion;
        EXPECT_EQ(picture.mAnchorX, test.mAnchorX) << test.mRecord.mVersion;
        EXPECT_EQ(picture.mAnchorY, test.mAnchorY) << test.mRecord.mVersion;
        EXPECT_EQ(picture.mBlendMode, test.mBlendMode) << test.mRecord.mVersion;
    }
}

TEST_F(GUIRecords, OldEventsAreRenumbered)
{
    MemoryStream stream;
    for (const u32 word : {2u, 3u, 19u, 1u, 0u, 0u, 17u, 1u, 0u, 0u, 20u, 0u, 0u, 0u})
    {
        WriteStreamU32(stream, word);
    }
    stream.SetPosition(0);
    GUIEventActionTable table;
    ReadRecord(stream, table);
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    ASSERT_EQ(table.mEntries.GetCount(), 2u); // one had no action
    EXPECT_EQ(table.mEntries[0].mEvent, u32(kEventClosing));
    EXPECT_EQ(table.mEntries[1].mEvent, u32(kEventOpening));
}
}

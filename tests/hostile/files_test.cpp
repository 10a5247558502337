// Files that a broken disk has damaged, or an attacker who knows their formats.

#include "core/cipher/cipher_keys.h"
#include "core/console/run.h"
#include "core/containers/dynamic_array.h"
#include "core/startup/settings_file.h"
#include "core/startup/user_files.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "data/level/groups.h"
#include "data/level/level_kit.h"
#include "flow/flow_steps.h"
#include "game/cameras/camera_slots.h"
#include "net/server/ban_list.h"
#include "platform/files/files.h"
#include "platform/films/film_reader.h"
#include "platform/system/signatures.h"
#include "resources/chunks/buffer_streams.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/files/compressed.h"
#include "resources/files/content_packs.h"
#include "resources/files/data_stream.h"
#include "resources/files/digest.h"
#include "resources/loading/load_sets.h"
#include "saves/boards/leaderboards.h"
#include "saves/profile/cloud_file.h"
#include "saves/profile/profile_files.h"
#include "saves/users/local_user.h"
#include "tests/hostile/trial.h"
#include "tests/resources/reader_fixtures.h"
#include "tests/support/film_writer.h"
#include "tests/support/game_driver.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <map>
#include <ogg/ogg.h>

namespace Kovra
{
namespace
{
Bytes ReadBytes(const std::string &path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

void WriteBytes(const std::string &path, const Bytes &bytes)
{
    ASSERT_TRUE(WriteWholeFile(path.c_str(), bytes.data(), static_cast<u32>(bytes.size()))) << path;
}

Span<const u8> SpanOf(const Bytes &bytes)
{
    return bytes;
}

// Chunks

struct DataFile
{
    std::string mName;
    std::vector<Bytes> mChunks;
};

std::string NameChunk(const Bytes &bytes)
{
    const std::string type(bytes.begin(), bytes.begin() + 4);
    return type == "RSCF" && bytes.size() > 24
               ? type + " " + std::to_string(bytes[16]) + "/" + std::to_string(bytes[20])
               : type;
}

/// Splits a file or a saved state into its chunks.
std::vector<Bytes> Split(const Bytes &file)
{
    std::vector<Bytes> chunks;
    u32 size = 0;
    for (size_t place = 8; place + 16 <= file.size(); place += size)
    {
        std::memcpy(&size, &file[place + 4], sizeof(size));
        size = std::clamp<u32>(size, 16, static_cast<u32>(file.size() - place));
        chunks.emplace_back(file.begin() + static_cast<i64>(place), file.begin() + static_cast<i64>(place + size));
    }
    return chunks;
}

/// Files by chunk type.
using DataChunks = std::map<std::string, std::vector<DataFile>>;

void CollectChunks(const std::string &path, DataChunks &all)
{
    constexpr u32 kWords = 16, kLargest = 128 * 1024; // the fixtures have small ones of what is always larger
    Stream *stream = OpenDataStream(path.c_str());
    if (stream && CheckStreamHeader(*stream))
    {
        for (ChunkHeader header; ReadChunkType(*stream, header); SkipToChunkEnd(*stream))
        {
            if (!ReadChunkHeader(*stream, header, kWords))
            {
                break;
            }
            if (header.mSize <= kLargest)
            {
                Bytes chunk(header.mSize);
                std::memcpy(chunk.data(), &header, kWords);
                stream->Read(header.mSize - kWords, chunk.data() + kWords);
                const std::string type = NameChunk(chunk);
                all[type].push_back({path, {std::move(chunk)}});
            }
        }
    }
    CloseDataStream(stream);
}

/// Keeps some files of each type, from the smallest to the largest.
void Thin(std::vector<DataFile> &all)
{
    constexpr size_t kKept = 40;
    std::ranges::stable_sort(all, {}, [](const DataFile &file) { return file.mChunks[0].size(); });
    std::vector<DataFile> kept;
    for (size_t i = 0; i < std::min(kKept, all.size()); ++i)
    {
        kept.push_back(all[i * all.size() / std::min(kKept, all.size())]);
    }
    all = std::move(kept);
}

DataChunks CollectAllChunks()
{
    DataChunks chunks;
    const std::string folder = GameDriver::GetBuiltDataFolder();
    for (const auto &entry : std::filesystem::recursive_directory_iterator(folder))
    {
        if (entry.is_regular_file() && entry.file_size() > 16)
        {
            CollectChunks(entry.path().lexically_relative(folder), chunks);
        }
    }
    for (auto &[type, all] : chunks)
    {
        Thin(all);
    }
    return chunks;
}

/// Small files for every reader, each with all that the reader needs.
std::vector<DataFile> MakeFixtures()
{
    constexpr std::pair<const char *, ReaderFixture (*)()> kFixtures[] = {
#define X(name) {#name, Fixture_##name},
#include "tests/resources/reader_fixtures.inc"
#undef X
    };
    std::vector<DataFile> files;
    for (const auto &[name, getFixture] : kFixtures)
    {
        const ReaderFixture fixture = getFixture();
        if (!fixture.mIsSavedState)
        {
            ChunkFileWriter writer;
            fixture.mWrite(writer);
            const Span<const u8> file = writer.Finish();
            files.push_back({name, Split({file.begin(), file.end()})});
        }
    }
    return files;
}

void AddChunk(Bytes &file, const Bytes &chunk, bool isSized)
{
    const size_t start = file.size();
    file.insert(file.end(), chunk.begin(), chunk.end());
    file.resize((file.size() + 3) & ~size_t{3});
    if (isSized)
    {
        const u32 size = static_cast<u32>(file.size() - start);
        std::memcpy(&file[start + 4], &size, sizeof(size));
    }
}

/// Damages a few chunks, at most `most`. Returns which ones.
std::string DamageChunks(std::vector<Bytes> chunks, u32 most, Bytes &outFile, RandomState &random)
{
    constexpr size_t kLongestHeader = 64;
    std::string names;
    for (u32 count = 1 + Choose(random, most); count > 0; --count)
    {
        Bytes &chunk = chunks[Choose(random, static_cast<u32>(chunks.size()))];
        Damage(chunk, random, 8);
        chunk.resize(std::max<size_t>(chunk.size(), kLongestHeader)); // else nothing behind it is read
        names += NameChunk(chunk) + " ";
    }
    outFile = {'K', 'o', 'v', 'r', 'a', ' ', ' ', ' '};
    const bool areSized = Choose(random, 16) != 0; // so that their readers get all of them
    for (const Bytes &chunk : chunks)
    {
        AddChunk(outFile, chunk, areSized);
    }
    outFile.resize(outFile.size() + 4);
    return names;
}

// Other files. The program writes each of them, and reads it again after it has been damaged.

struct FileKind
{
    std::string mName;
    Bytes mWhole;
    void (*mRead)(const FileKind &kind, const Bytes &file);
    std::string mPath;
};

void ReadCloudKind(const FileKind &kind, const Bytes &payload)
{
    ASSERT_TRUE(WriteCloudFile(kind.mPath.c_str(), SpanOf(payload)));
    LoadProfile();
    LoadBoards(); // and friends
}

void ReadBoardKind(const FileKind &, const Bytes &file)
{
    Bytes data = file;
    data.resize(std::max<size_t>(file.size(), sizeof(Signature)) - sizeof(Signature));
    const Signature signature = SignData(GetUserKey(), SpanOf(data));
    data.insert(data.end(),
                reinterpret_cast<const u8 *>(&signature),
                reinterpret_cast<const u8 *>(&signature) + sizeof(signature));
    TakeBoardFile(GetUserId(), SpanOf(data));
    char path[kLongestPath];
    ASSERT_TRUE(BuildSharedPath("1.board", path, sizeof(path)));
    WriteBytes(path, data);
    LoadBoards();
    for (u32 board = 0; board < kBoardCount; ++board)
    {
        GetBoardRow(board, false, 0);
    }
}

/// Its pages end in checksums.
void ReadFilm(const FileKind &, const Bytes &file)
{
    Bytes film = file;
    for (size_t page = 0; page + 27 < film.size();)
    {
        u8 *head = &film[page];
        size_t headSize = 27 + head[26], bodySize = 0;
        for (size_t i = 27; i < headSize && page + i < film.size(); ++i)
        {
            bodySize += head[i];
        }
        if (std::memcmp(head, "OggS", 4) != 0 || page + headSize + bodySize > film.size())
        {
            ++page;
            continue;
        }
        ogg_page whole = {head, static_cast<long>(headSize), head + headSize, static_cast<long>(bodySize)};
        ogg_page_checksum_set(&whole);
        page += headSize + bodySize;
    }
    FilmReader reader;
    if (reader.Open(SpanOf(film), 0))
    {
        const FilmFormat &format = reader.GetFormat();
        ASSERT_LE(u64(format.mWidth) * format.mHeight, 1u << 26);
        Bytes pixels(size_t(format.mWidth) * format.mHeight * 4);
        DynamicArray<i16> samples;
        for (u32 i = 0; i < 3 && reader.ReadPicture(pixels.data()); ++i)
        {
            reader.ReadSound(samples);
        }
        reader.Seek(0.1f);
        reader.ReadPicture(nullptr);
    }
}

void ReadPacked(const FileKind &kind, const Bytes &file)
{
    WriteBytes(kind.mPath, file);
    if (Stream *stream = OpenDataStream(kind.mPath.c_str(), true))
    {
        Bytes bytes(1 << 16);
        stream->Skip(100);
        while (stream->Read(static_cast<u32>(bytes.size()), bytes.data()) != 0)
        {
        }
        u8 digest[16];
        CloseDataStream(stream, digest);
    }
}

void ReadBlock(const FileKind &, const Bytes &block)
{
    Bytes content(1 << 16);
    GetCmpBlockSize(SpanOf(block));
    (void)DecodeCmpMemory(SpanOf(block), content);
}

template <auto kRead>
void ReadFromDisk(const FileKind &kind, const Bytes &file)
{
    WriteBytes(kind.mPath, file);
    kRead(kind);
}

std::string GetSettingsPath(const std::string &name)
{
    char path[kLongestPath];
    EXPECT_TRUE(BuildSettingsPath(name.c_str(), path, sizeof(path)));
    return path;
}

std::string GetUserPath(const char *name)
{
    char path[kLongestPath];
    EXPECT_TRUE(BuildUserPath(name, path, sizeof(path)));
    return path;
}

/// Text files that players and their tools write.
Bytes MakeText(const char *text)
{
    return {text, text + std::strlen(text)};
}

void AddProfile(std::vector<FileKind> &kinds)
{
    SetFriend(12345, true);
    EnterScore(0, {{5, 4, 3, 2, 1}});
    EnterScore(7, {{5, 4, 3, 2, 1}});
    for (u32 file = 1; file <= static_cast<u32>(ProfileFile::GameCounts); file *= 2)
    {
        ChangeProfile(static_cast<ProfileFile>(file));
    }
    SaveProfile();
    WaitForSavedFiles();
    for (const char *name : {"playerprofile.cld",
                             "generalgamesettings.cld",
                             "localstats.cld",
                             "achievements.cld",
                             "gamecomp.cld",
                             "friends.cld"})
    {
        DynamicArray<u8> payload;
        EXPECT_TRUE(ReadCloudFile(name, payload)) << name;
        kinds.push_back({name, {payload.begin(), payload.end()}, ReadCloudKind, name});
    }
    const std::string options = GetUserPath("PlayerProfile.prf");
    kinds.push_back({"options", ReadBytes(options), ReadFromDisk<[](const FileKind &) { LoadProfile(); }>, options});
    DynamicArray<u8> board;
    EXPECT_TRUE(ReadBoardFile(GetUserId(), board));
    kinds.push_back({"board", {board.begin(), board.end()}, ReadBoardKind, ""});
}

/// Reads an encrypted list of a content pack with a correct digest.
void ReadPackList(const FileKind &kind, const Bytes &plain)
{
    constexpr u32 kDigested = 4 + kDigestSize;
    Bytes list = plain;
    list.resize(std::max<size_t>((list.size() + 3) / 8 * 8 + 4, 28));
    Md5Context context;
    Md5Init(context);
    Md5Update(context, &list[kDigested], static_cast<u32>(list.size()) - kDigested);
    Md5Final(context, &list[4]);
    EncipherBlocks(&list[4], static_cast<u32>(list.size()) - 4, GetCipherKey(CipherKeyUse::Content));
    WriteBytes(kind.mPath, list);
    ReadDlcFileList(kind.mPath.c_str());
    ClearDlcFileTable();
}

void AddTexts(std::vector<FileKind> &kinds)
{
    const std::string settings = GetSettingsPath("Corvane Velmoran 2/Settings.ini");
    EXPECT_TRUE(WriteDisplaySettingsFile({}));
    constexpr auto readSettings = [](const FileKind &)
    {
        DisplayOptions options;
        ReadDisplaySettingsFile(options);
    };
    kinds.push_back({"settings", ReadBytes(settings), ReadFromDisk<readSettings>, settings});
    constexpr auto readKeys = [](const FileKind &kind)
    {
        LoadCipherKeys(kind.mPath.c_str());
        LoadCipherKeys("none");
    };
    kinds.push_back({"keys",
                     MakeText("[Cipher Keys]\nContent = _VOLT3KRIDGEMAP_\nHandshake = QK8RTV2MN5HX7WLC\n"),
                     ReadFromDisk<readKeys>,
                     "Keys.ini"});
    constexpr auto readCameras = [](const FileKind &kind)
    {
        CameraSlots slots;
        LoadCameraSlots(slots, kind.mPath.c_str());
    };
    kinds.push_back({"cameras",
                     MakeText("0 1.0 2.0 3.0 1 0 0 0 1 0 0 0 1\r\n1 1.0 2.0 3.0 1 0 0 0 1 0 0 0 1\r\n"),
                     ReadFromDisk<readCameras>,
                     "cameras.txt"});
}

/// Lines that somebody types or pipes into his server.
void RunLines(const FileKind &, const Bytes &text)
{
    for (auto start = text.begin(); start != text.end();)
    {
        const auto end = std::find(start, text.end(), '\n');
        ExecuteConsoleLine(std::u16string(start, end).c_str(), ConsoleLineSource::Program);
        start = end == text.end() ? end : end + 1;
    }
}

constexpr char kServerLines[] = R"(MapRotation.AddMap "The fort" TDM TL=15 SL=50
MapRotation.AddMap Place.Sluice CTF TL=5
MapRotation.ListMapRotation
MapRotation.RemoveMap 1
MapRotation.ClearMapRotation
Lobby.Password abc
Lobby.BanMember 3
Lobby.ListBans
Lobby.RemoveBan 1
Rcon.Password abcdefgh
MapRotation.PopulateMapName 0
)";

Bytes MakeFilm()
{
    constexpr u32 kWidth = 32, kHeight = 32, kRate = 25;
    FilmWriter film({.mWidth = kWidth, .mHeight = kHeight, .mFrameRate = kRate, .mChannels = 2});
    for (u32 frame = 0; frame < 4; ++frame)
    {
        film.AddPicture(Bytes(kWidth * kHeight * 4, static_cast<u8>(frame * 50)).data());
        const std::vector<i16> sound(48000 / kRate * 2, static_cast<i16>(frame * 1000));
        film.AddSound(sound);
    }
    const std::string file = film.Finish();
    return {file.begin(), file.end()};
}

std::vector<FileKind> MakeFiles()
{
    std::vector<FileKind> kinds;
    AddProfile(kinds);
    AddTexts(kinds);
    LoadBanList(1);
    AddBan(1, u"Anna");
    AddBan(2, u"Ben");
    const std::string bans = GetSettingsPath("Corvane Velmoran 2/bans_1.dat");
    kinds.push_back({"bans", ReadBytes(bans), ReadFromDisk<[](const FileKind &) { LoadBanList(1); }>, bans});
    const std::string key = GetSettingsPath("Corvane Velmoran 2/Users/1.key");
    kinds.push_back({"user", ReadBytes(key), ReadFromDisk<[](const FileKind &) { StartLocalUser(); }>, key});

    const char list[] = "\1\0\0\0................\1\0\0\0\2\0\0\0\x0B\0\0\0Keys.ini/a\0\x06\0\0\0a.txt";
    kinds.push_back({"pack", {list, list + sizeof(list)}, ReadPackList, "FileList.dat"});
    kinds.push_back({"film", MakeFilm(), ReadFilm, ""});
    kinds.push_back({"server's lines", MakeText(kServerLines), RunLines, ""});

    ChunkFileWriter chunks;
    BeginChunk(chunks, ChunkCode("none"), 0, 0);
    for (u32 i = 0; i < 1000; ++i)
    {
        WriteStreamU32(chunks, i * i);
    }
    EndChunk(chunks);
    const Span<const u8> content = chunks.Finish();
    for (const DataFileMode mode : {DataFileMode::Cmp, DataFileMode::Zlb})
    {
        EXPECT_TRUE(WriteDataFile("packed.pc", content, mode));
        kinds.push_back({"packed file", ReadBytes("packed.pc"), ReadPacked, "packed.pc"});
    }
    Bytes block(8000);
    block.resize(EncodeCmpMemory(content, block));
    kinds.push_back({"packed block", block, ReadBlock, ""});
    return kinds;
}
}

/// The game's data, read by its own readers.
TEST(Damaged, DISABLED_Data)
{
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false});
    const std::vector<DataFile> fixtures = MakeFixtures();
    std::vector<std::vector<DataFile>> kinds;
    for (auto &[type, all] : CollectAllChunks())
    {
        kinds.push_back(std::move(all));
    }
    Trial trial;
    while (trial.GoOn())
    {
        const auto &kind = Choose(trial.mRandom, 2) == 0 ? fixtures : kinds[Choose(trial.mRandom, u32(kinds.size()))];
        const DataFile &whole = kind[Choose(trial.mRandom, static_cast<u32>(kind.size()))];
        const u32 most = std::max(2u, static_cast<u32>(whole.mChunks.size()) / 2);
        Bytes file;
        trial.Say(whole.mName + ", " + DamageChunks(whole.mChunks, most, file, trial.mRandom));
        LoadContext context;
        ASSERT_TRUE(OpenLoadSet("Damaged", 3, context));
        {
            const LoadContextScope scope(context);
            MemoryStream stream(SpanOf(file));
            ReadChunks(stream, "damaged");
        }
        PrepareLevelLoad();
        UnloadLoadSet("Damaged");
        if (Choose(trial.mRandom, 100) == 0)
        {
            game.Frame(); // textures and buffers go with the frames that may use them
            game.TakeOutput();
        }
    }
}

/// The player's files, and others that the program reads.
TEST(Damaged, DISABLED_Files)
{
    setenv("TMPDIR", "/dev/shm", 0); // hundreds of times as quick as a disk
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDataFolder = folder.GetPath()});
    const std::vector<FileKind> kinds = MakeFiles();
    Trial trial;
    while (trial.GoOn())
    {
        const FileKind &kind = kinds[Choose(trial.mRandom, static_cast<u32>(kinds.size()))];
        Bytes file = kind.mWhole;
        Damage(file, trial.mRandom);
        trial.Say(kind.mName);
        kind.mRead(kind, file);
        game.TakeOutput();
    }
}

namespace
{
/// Plays long enough for everything that was read to be used.
void PlayABit(GameDriver &game)
{
    for (u32 i = 0; i < 20 && GetApplicationState() == ApplicationState::InLevel; ++i)
    {
        game.Frame(GameDriver::kLongFrameTime);
    }
    game.TakeOutput();
}

Bytes MakeRoom()
{
    static constexpr Piece kRoom[] = {
        {Shape::Block, Stuff::Masonry, {-6, 6, -6, 6, -1, 4}},
        {Shape::Hollow, Stuff::None, {-5, 5, -5, 5, 0, 3}},
        {Shape::Table, Stuff::Planks, {-4.6f, -3.8f, -1, 1, 0, 0.8f}},
    };
    static constexpr PlanLamp kLamps[] = {{LampKind::Hanging, At(0, 0, 2.2f), Heading::North, 0.8f}};
    ChunkFileWriter file;
    WriteLevel(file,
               {.mPieces = kRoom,
                .mLamps = kLamps,
                .mStart = At(0, -4, 0),
                .mAhead = At(1, 4, 0),
                .mGround = {{-6, 6}, {-4, 1}, {-6, 6}}});
    WriteGroup(file, 2300, {"Drudge", {{At(1, 4, 0), At(0, -4, 0)}}});
    const Span<const u8> data = file.Finish();
    return {data.begin(), data.end()};
}
}

/// Restores a damaged state of a level, and plays on.
TEST(Damaged, DISABLED_Checkpoints)
{
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false});
    std::vector<Bytes> chunks;
    Trial trial;
    while (trial.GoOn())
    {
        if (GetApplicationState() != ApplicationState::InLevel || GetLevelState() != LevelState::Play)
        {
            game.Run("Core.Quit");
            ASSERT_TRUE(game.StartLevel(Names::kFortLevel));
            game.Wait(1);
            ASSERT_TRUE(SaveCheckpoint());
            const Span<const u8> state = GetCheckpointBuffer().GetData();
            chunks = Split({state.begin(), state.end()});
        }
        Bytes file;
        trial.Say("checkpoint, " + DamageChunks(chunks, static_cast<u32>(chunks.size()) / 8, file, trial.mRandom));
        ASSERT_TRUE(GetCheckpointBuffer().Reset(false) &&
                    GetCheckpointBuffer().Write(file.data(), static_cast<u32>(file.size())));
        game.Run("Dravik2.Checkpoint.Load");
        PlayABit(game);
    }
}

/// Loads a small damaged level, and plays it.
TEST(Damaged, DISABLED_Levels)
{
    const TestFolder folder;
    GameDriver::LinkDataWithoutLevels();
    const bool isSeen = GetWish("SEED", 1) % 2 == 0; // which takes long
    GameDriver game({.mWidth = 160, .mHeight = 90, .mDataFolder = folder.GetPath(), .mDrawsWorld = isSeen});
    ASSERT_TRUE(game.ReachFrontEnd());
    const std::vector<Bytes> chunks = Split(MakeRoom());
    Trial trial;
    while (trial.GoOn())
    {
        Bytes file;
        trial.Say("level, " + DamageChunks(chunks, static_cast<u32>(chunks.size()) / 8, file, trial.mRandom));
        WriteBytes("Envs/Room.pc", file);
        game.Run("Core.StartGame Room");
        (void)game.WaitUntil([] { return GetLevelState() == LevelState::Play; }, 0.2f);
        PlayABit(game);
        game.Run("Core.Quit");
        ASSERT_TRUE(game.ReachFrontEnd());
    }
}
}

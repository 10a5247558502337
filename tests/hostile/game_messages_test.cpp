// Messages that a player with a modified program can send to others: as a guest to the host, and as the host to a
// guest.

#include "entity/core/base_entity.h"
#include "entity/core/entity_lists.h"
#include "entity/core/machine_table.h"
#include "game/characters/guest_requests.h"
#include "game/characters/player_spawn.h"
#include "game/characters/players.h"
#include "net/game/network_game.h"
#include "net/packets/sender_rules.h"
#include "play/flow_hooks.h"
#include "tests/hostile/made_up_machine.h"
#include "tests/hostile/places.h"
#include "tests/support/game_driver.h"

#include <cstring>
#include <map>

namespace Kovra
{
namespace
{
/// Recorded messages by id and receiver's class, so that rare ones are as likely as frequent ones.
using Sayings = std::map<std::pair<MessageId, u16>, std::vector<Saying>>;

// mWhole keeps the order of arrival, which MadeUpHost needs to replay a session. mKinds is filled
// from it by Sort and is what Invent draws from.
struct Record
{
    std::vector<Saying> mWhole;
    Sayings mKinds;
    EntityId mGuest = kNoEntity;     // the guest's player
    EntityId mCharacter = kNoEntity; // and his character
};

/// Anything that a player can do in a frame.
void PressAnything(RandomState &random)
{
    constexpr u32 kKeys[] = {'W', 'A', 'S', 'D', 'E', 'R', 'C', 'G', 'F', 'Q', '1', '2', '3', '4', kKeySpace, kKeyTab};
    // Two of the three outcomes press the key and one releases it, so keys tend to be held for
    // several frames.
    FeedKey(kKeys[Choose(random, std::size(kKeys))], Choose(random, 3) != 0);
    FeedMouseButton(Choose(random, 2), Choose(random, 2) != 0);
    FeedMouseMotion(RandomIntInRange(random, -60, 60), RandomIntInRange(random, -10, 10));
}

u32 ReadWord(const Bytes &bytes)
{
    // Starting at zero gives a short payload a defined result: an empty one reads as 0, and a
    // payload of two bytes leaves the other two bytes of the word zero.
    u32 word = 0;
    std::memcpy(&word, bytes.data(), std::min(bytes.size(), sizeof(word)));
    return word;
}

Bytes MakePayload(std::initializer_list<u32> words)
{
    // The words are laid out in memory order without gaps, so two words make eight bytes and
    // ReadWord gets the first one back.
    Bytes bytes(words.size() * 4);
    std::memcpy(bytes.data(), words.begin(), bytes.size());
    return bytes;
}

/// The program hosts, and this is its guest.
class MadeUpGuest
{
public:
    MadeUpGuest(GameDriver &game, const Place &place) : mGame(game)
    {
        SetGamePort(0);
        EXPECT_TRUE(game.ReachFrontEnd());
        EnterLevel(place, true);
        // The driver has to exist before Join below, which asks it for the port that the host
        // really uses.
        EXPECT_TRUE(game.WaitUntil([] { return GetNetworkDriver() != nullptr; }));
        // This is set before Join, so that the first messages of the host can't be missed. It
        // captures this, so the object must stay where it was built.
        mMachine.mOnHeard = [this](const Saying &saying)
        {
            if (saying.mId == MessageId::AssignMachineId)
            {
                // The first word of the payload is the id of the guest's player. Until it has
                // arrived, GetCharacter returns kNoEntity and ReachPlay goes on waiting.
                mPlayer = ReadWord(saying.mPayload);
                constexpr u32 kRestarts = 0;
                mMachine.Say(
                    {MessageId::PlayerReady, 0, ToGameSystem, kNoEntity, true, MakePayload({mPlayer, kRestarts})});
            }
        };
        mMachine.Join(GetNetworkDriver()->GetLocalPort());
    }

    bool Frame(f32 seconds = GameDriver::kFrameTime)
    {
        // Both sides run in one thread: the made-up machine gets its turn first, then the program.
        // Without this call the guest would neither hear nor answer while the game runs.
        mMachine.Update();
        return mGame.Frame(seconds);
    }
    [[nodiscard]] bool ReachPlay()
    {
        for (u32 i = 0; i < 3000 && GetCharacter() == kNoEntity; ++i)
        {
            Frame(GameDriver::kLongFrameTime);
        }
        return GetCharacter() != kNoEntity;
    }
    EntityId GetPlayer() const { return mPlayer; }
    // The host's own state is asked, as program and guest share a process. The result can become
    // kNoEntity again, so it is looked up anew on each call.
    EntityId GetCharacter() const { return mPlayer != kNoEntity ? FindPlayerCharacter(mPlayer) : kNoEntity; }

    MadeUpMachine mMachine;

private:
    GameDriver &mGame;
    EntityId mPlayer = kNoEntity;
};

// Keeps the first 200 messages of a kind: one that was sent 5000 times leaves 200, one that was
// sent once leaves 1. A kind is created only together with its first message, so none is empty,
// which Invent relies on.
void Sort(Record &record)
{
    constexpr size_t kMost = 200; // of a kind
    for (const Saying &saying : record.mWhole)
    {
        std::vector<Saying> &kind = record.mKinds[{saying.mId, saying.mSenderClass}];
        if (kind.size() < kMost)
        {
            kind.push_back(saying);
        }
    }
}

// Waits for the front end because the next made-up guest or host enters its level from there.
void Leave(GameDriver &game)
{
    game.Run("Core.Quit");
    EXPECT_TRUE(game.WaitUntil([] { return GetApplicationState() == ApplicationState::FrontEnd; }));
    game.TakeOutput();
}

/// Records what a host sends to his guest, from the first word on.
Record RecordHost(GameDriver &game, const Place &place)
{
    // A fixed seed gives the same row of key presses in each run, whatever the seed of the trial
    // is.
    RandomState random(5);
    Record record;
    {
        // The block ends the guest before Leave shuts down the session. What is needed of him, his
        // ids included, has to be taken out before that.
        MadeUpGuest guest(game, place);
        EXPECT_TRUE(guest.ReachPlay());
        for (u32 i = 0; i < 600; ++i)
        {
            PressAnything(random);
            guest.Frame();
        }
        record.mGuest = guest.GetPlayer();
        record.mCharacter = guest.GetCharacter();
        record.mWhole = std::move(guest.mMachine.mHeard);
    }
    Leave(game);
    // Sort reads mWhole, so it has to come after the messages have been moved into the record.
    Sort(record);
    std::printf("%zu messages of %zu kinds\n", record.mWhole.size(), record.mKinds.size());
    return record;
}

/// The program is a guest, and this class sends what another host has sent.
class MadeUpHost
{
public:
    MadeUpHost(GameDriver &game, const Place &place, const Record &record) : mGame(game), mRecord(record)
    {
        char address[32];
        // Host comes first, so that the port is known before the program is told where to connect.
        // Even a number of ten digits needs only 21 of the 32 bytes.
        std::snprintf(address, sizeof(address), "127.0.0.1:%u", mMachine.Host());
        EXPECT_TRUE(game.ReachFrontEnd());
        SetGameHost(address);
        // The flag stays set once PlayerReady has been heard, as later messages can't clear it.
        mMachine.mOnHeard = [this](const Saying &saying) { mIsReady |= saying.mId == MessageId::PlayerReady; };
        EnterLevel(place, false);
    }

    bool Frame(f32 seconds = GameDriver::kFrameTime)
    {
        constexpr u32 kAtOnce = 200;
        // Until the program says that it is ready, only the first recorded message goes out. After
        // that up to 200 follow per frame, so a record of 1000 takes at least five frames.
        const u32 end = std::min<u32>(mNext + kAtOnce, mIsReady ? static_cast<u32>(mRecord.mWhole.size()) : 1);
        // If Say refuses a message, mNext stays where it is and the next frame tries the same one
        // again, so the recorded order is kept.
        while (mNext < end && mMachine.Say(mRecord.mWhole[mNext]))
        {
            ++mNext;
        }
        mMachine.Update();
        return mGame.Frame(seconds);
    }
    [[nodiscard]] bool ReachPlay()
    {
        const auto isThere = [] { return GetLevelState() == LevelState::Play && FindLocalCharacter() != kNoEntity; };
        // Waits for the character and for the end of the record, but only the character decides
        // the result. If the frames run out first, later calls of Frame send the rest.
        for (u32 i = 0; i < 3000 && !(isThere() && mNext == mRecord.mWhole.size()); ++i)
        {
            Frame(GameDriver::kLongFrameTime);
        }
        return isThere();
    }

    MadeUpMachine mMachine;

private:
    GameDriver &mGame;
    // Only a reference, so the record must outlive this object.
    const Record &mRecord;
    u32 mNext = 0;
    bool mIsReady = false;
};

/// Returns a valid or an invalid id.
u32 ChooseId(RandomState &random)
{
    // The fixed ids are joined by those of the objects that exist at this moment, so the choice
    // follows the level as it changes.
    std::vector<u32> ids = {0, 1, 2, 3, 5, 7, 8, 11, 500, 999, 1000, 1001, 1002, 0xFFFFFFFF};
    for (const ClientObject *object : WalkClientObjects())
    {
        ids.push_back(object->GetId());
    }
    return ids[Choose(random, static_cast<u32>(ids.size()))];
}

constexpr u32 kEngineMessages = 217, kGameMessages = 295;

MessageId GetMessageId(u32 number)
{
    // Maps one unbroken range onto two: 216 stays 216, 217 becomes 0x8000, and the last number,
    // 511, becomes 0x8126.
    return MessageId(number < kEngineMessages ? number : 0x8000 + number - kEngineMessages);
}

/// Adds messages that the host would accept even if nobody has sent them yet: to each class, and without content.
void AddAllowed(Sayings &kinds, const MadeUpGuest &guest)
{
    std::map<u16, u32> receivers = {{0, ToGameSystem}};
    for (const BaseEntity *entity : WalkEntities())
    {
        u32 &receiver = receivers[entity->GetClassId()];
        // The first entity of a class is taken for lack of a better one. A later one replaces it
        // only if the guest's player is behind it.
        receiver = receiver == 0 || FindPlayerBehind(entity->GetId()) == guest.GetPlayer() ? entity->GetId() : receiver;
    }
    // The clock is put forward for each question and set back at the end, so that the game doesn't
    // see the jump. With ten receivers, 512 numbers make 5120 questions and as many seconds.
    const u32 now = gFrameTimer.mMilliseconds;
    for (u32 number = 0; number < kEngineMessages + kGameMessages; ++number)
    {
        for (const auto &[classId, receiver] : receivers)
        {
            EntityMessage message;
            message.mId = GetMessageId(number);
            message.mAddress = receiver;
            message.mSecondId = guest.GetCharacter();
            message.mSenderMachine = 1;
            message.mSenderPlayer = guest.GetPlayer();
            gFrameTimer.mMilliseconds += 1000; // more in a second is a flood, which nobody hears
            if (message.mId != MessageId::LeaveIdlePlayer && MaySendToHost(message))
            {
                // The class in the key is 0 whoever receives the message, so the additions for one
                // id form one kind. The payload stays empty, and Invent gives it a size.
                kinds[{message.mId, 0}].push_back({message.mId, 0, receiver, message.mSecondId});
            }
        }
    }
    gFrameTimer.mMilliseconds = now;
}

/// Returns a recorded message with changes, or one of a kind that nobody has sent.
Saying Invent(const Sayings &kinds, RandomState &random)
{
    Saying saying;
    // Four of five messages start from a known kind, the fifth from a bare number. There must be
    // at least one kind to choose from.
    const bool isKnown = Choose(random, 5) != 0;
    if (isKnown)
    {
        const auto &kind = std::next(kinds.begin(), Choose(random, static_cast<u32>(kinds.size())))->second;
        saying = kind[Choose(random, static_cast<u32>(kind.size()))];
    }
    else
    {
        saying.mId = GetMessageId(Choose(random, kEngineMessages + kGameMessages));
        saying.mAddress = ChooseId(random);
    }
    if (saying.mPayload.empty())
    {
        // Gives 0 to 157 zero bytes. The odd byte makes a length that doesn't divide into words.
        saying.mPayload.resize(4 * Choose(random, 40) + Choose(random, 2));
    }
    for (size_t place = 0; place + 4 <= saying.mPayload.size(); place += 4)
    {
        // In a known message one word in 16 becomes an id, so that the rest still makes sense; a
        // payload of 64 bytes loses one on average. In an unknown one it is every second word.
        if (Choose(random, isKnown ? 16 : 2) == 0)
        {
            const u32 id = ChooseId(random);
            std::memcpy(&saying.mPayload[place], &id, sizeof(id));
        }
    }
    if (Choose(random, 4) != 0)
    {
        Damage(saying.mPayload, random);
    }
    // Comes after Damage, so the limit holds whatever that did to the length.
    saying.mPayload.resize(std::min<size_t>(saying.mPayload.size(), 2000));
    saying.mAddress = Choose(random, 12) == 0 ? ChooseId(random) : saying.mAddress;
    saying.mSecondId = Choose(random, 6) == 0 ? ChooseId(random) : saying.mSecondId;
    saying.mReliable = Choose(random, 3) == 0;
    return saying;
}

std::string Describe(const Place &place, const Saying &saying)
{
    return std::string(place.mLevel) + ", message " + std::to_string(u32(saying.mId)) + " of " +
           std::to_string(saying.mPayload.size()) + " bytes to " + std::to_string(saying.mAddress);
}

/// Records what a guest sends while he plays.
Record RecordGuest(GameDriver &game, const Place &place, const Record &host)
{
    RandomState random(6);
    Record record;
    {
        MadeUpHost made(game, place, host);
        EXPECT_TRUE(made.ReachPlay());
        for (u32 i = 0; i < 900; ++i)
        {
            PressAnything(random);
            made.Frame();
        }
        // The replay gives the program the same player as the recorded guest had, so his id is
        // taken over. The character is looked up in the program itself.
        record.mGuest = host.mGuest;
        record.mCharacter = FindLocalCharacter();
        record.mWhole = std::move(made.mMachine.mHeard);
    }
    Leave(game);
    Sort(record);
    std::printf("%zu messages of %zu kinds\n", record.mWhole.size(), record.mKinds.size());
    return record;
}

const Place &ChoosePlace()
{
    // PLACE decides if it is given, otherwise the seed does, so that runs with different seeds
    // cover the levels. With three places, seed 7 leads to place 1.
    return kPlaces[GetWish("PLACE", GetWish("SEED", 1)) % std::size(kPlaces)];
}
}

/// PLACE=0 to 2 chooses the level.
TEST(HostileMessages, DISABLED_OfTheHost)
{
    const Place &place = ChoosePlace();
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false});
    // Recorded once and replayed in each session, since only the replay brings the program into
    // play.
    const Record record = RecordHost(game, place);
    Trial trial;
    while (trial.GoOn())
    {
        MadeUpHost host(game, place, record);
        ASSERT_TRUE(host.ReachPlay());
        // A message may end the level or the connection. The outer loop then starts a new session
        // with the same record.
        while (GetApplicationState() == ApplicationState::InLevel && host.mMachine.IsConnected() && trial.GoOn())
        {
            const Saying saying = Invent(record.mKinds, trial.mRandom);
            // Told before the message is sent, so that the description is there even if the
            // message brings down the program.
            trial.Say(Describe(place, saying));
            host.mMachine.Say(saying);
            // On average eight messages pile up before a frame deals with them, so they also meet
            // in one frame.
            if (Choose(trial.mRandom, 8) == 0)
            {
                host.Frame();
                game.TakeOutput();
            }
        }
        Leave(game);
    }
}

/// PLACE=0 to 2 chooses the level.
TEST(HostileMessages, DISABLED_OfAGuest)
{
    const Place &place = ChoosePlace();
    GameDriver game({.mWidth = 320, .mHeight = 180, .mDrawsWorld = false});
    // The host's record is a temporary that lives until RecordGuest returns, which is as long as
    // the made-up host inside refers to it.
    const Record record = RecordGuest(game, place, RecordHost(game, place));
    Trial trial;
    while (trial.GoOn())
    {
        MadeUpGuest guest(game, place);
        ASSERT_TRUE(guest.ReachPlay());
        gFlowHooks.mDisconnectPlayer = nullptr; // or he would be kicked for the first damaged state
        // A copy for this session, because AddAllowed adds ids of entities that exist only in it.
        Sayings kinds = record.mKinds;
        AddAllowed(kinds, guest);
        while (GetApplicationState() == ApplicationState::InLevel && guest.mMachine.IsConnected() && trial.GoOn())
        {
            Saying saying = Invent(kinds, trial.mRandom);
            // Recorded ids belong to the recorded session. If the character was 1001 then and is
            // 1004 now, 1001 becomes 1004 in the address, the second id and the payload. An id is
            // replaced at most once, as one expression tests both.
            const auto rename = [&](u32 &id) {
                id = id == record.mCharacter ? guest.GetCharacter() : id == record.mGuest ? guest.GetPlayer() : id;
            };
            rename(saying.mAddress);
            rename(saying.mSecondId);
            for (size_t at = 0; at + 4 <= saying.mPayload.size(); at += 4)
            {
                u32 word;
                // Copied out and back because the bytes of a payload needn't be aligned for a u32.
                std::memcpy(&word, &saying.mPayload[at], sizeof(word));
                rename(word);
                std::memcpy(&saying.mPayload[at], &word, sizeof(word));
            }
            trial.Say(Describe(place, saying));
            guest.mMachine.Say(saying);
            if (Choose(trial.mRandom, 8) == 0) // more in a second is a flood, which nobody hears
            {
                guest.Frame();
                game.TakeOutput();
            }
        }
        Leave(game);
    }
}
}

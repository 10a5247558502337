#include "net/node/online_people.h"

#include "core/containers/crowd.h"
#include "core/streams/memory_stream.h"
#include "core/streams/primitives.h"
#include "core/text/narrow_text.h"
#include "net/node/online_node.h"
#include "platform/system/secure_random.h"
#include "saves/users/local_user.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static constexpr u16 kFirstPort = 27100;
static constexpr u32 kPorts = 5000; // each room has one; rooms that share a port are told apart by their number

// Milliseconds
static constexpr u32 kQuestionInterval = 30;
static constexpr u32 kPersonLife = 5000;
static constexpr u32 kNetworksLife = 10000;

static constexpr u32 kMostPeople = 256;
// Per frame
static constexpr u32 kMostAnswers = 32;
static constexpr u32 kMostQuestions = 2000;

struct QuestionMessage
{
    LineWord mWord;
    u32 mRoom;
    u64 mQuestion;
    u64 mLobby;
};

void CopyOnlineName(char (&destination)[OnlinePerson::kNameSize], const char (&source)[OnlinePerson::kNameSize])
{
    u32 length = 0;
    for (u32 i = 0; i + 1 < OnlinePerson::kNameSize && source[i]; ++i)
    {
        if (u8(source[i]) >= ' ')
        {
            destination[length++] = source[i];
        }
    }
    memset(destination + length, 0, sizeof destination - length);
}

/// Removes the number of the try, as all tries belong to the same question.
static u64 WithoutTry(u64 question)
{
    return question & ~u64{0xFF};
}

static u16 PortOf(u32 room)
{
    return u16(kFirstPort + room % kPorts);
}

bool OnlinePeople::Open(u32 room, bool thisMachineOnly)
{
    Close();
    mRoom = room;
    mThisMachineOnly = thisMachineOnly;
    SocketResult result;
    mSocket = OpenDatagramSocket(
        {.mLocal = {thisMachineOnly ? kThisMachineBroadcast : kAnyAddress, PortOf(room)}, .mSharesPort = true}, result);
    FindNetworks();
    return mSocket != kNoSocket;
}

void OnlinePeople::Close()
{
    CloseSocket(mSocket);
    mSocket = kNoSocket;
    mQuestionsLeft = 0;
    mHasDouble = false;
    mPeople.ClearBuffer();
    mSources.ClearBuffer();
}

// Asking

void OnlinePeople::Ask(u64 lobby)
{
    mWantedLobby = lobby;
    mQuestion = WithoutTry(MakeSecureRandom<u64>()) | 0x100; // 0 means none
    mQuestionsLeft = kQuestions;
    SendQuestion();
}

void OnlinePeople::SendQuestion()
{
    const u32 index = kQuestions - mQuestionsLeft--;
    mLastQuestion = mAsked[index] = mNode.GetNow();
    const QuestionMessage question = {LineWord::Question, mRoom, mQuestion | index, mWantedLobby};
    const Span<const u8> datagram(reinterpret_cast<const u8 *>(&question), sizeof question);
    mNode.Lines().SendBare({kThisMachineBroadcast, PortOf(mRoom)}, datagram);
    FindNetworks();
    for (u32 i = 0; i < mNetworkCount; ++i)
    {
        mNode.Lines().SendBare({mNetworks[i].mBroadcast, PortOf(mRoom)}, datagram);
    }
}

/// Networks may change while the program runs.
void OnlinePeople::FindNetworks()
{
    mNetworkCount = mThisMachineOnly ? 0 : GetLocalNetworks(mNetworks);
    mNetworksFound = mNode.GetNow();
}

bool OnlinePeople::IsInOwnNetwork(u32 address) const
{
    const Span<const LocalNetwork> networks = {mNetworks, mNetworkCount};
    return address >> 24 == kThisMachine >> 24 ||
           std::ranges::any_of(networks,
                               [address](const LocalNetwork &network)
                               { return ((address ^ network.mBroadcast) & network.mMask) == 0; });
}

void OnlinePeople::OnPresence(const SocketAddress &sender, Span<const u8> datagram)
{
    MemoryStream stream(datagram);
    SkipStreamBytes(stream, sizeof(LineWord));
    const u64 question = ReadStreamValue<u64>(stream);
    const auto key = ReadStreamValue<PublicKey>(stream);
    char name[OnlinePerson::kNameSize];
    ReadStreamBytes(stream, sizeof name, name);
    OnlinePerson person = {.mUser = MakeUserId(key), .mLobby = ReadStreamValue<u64>(stream)};
    const bool ownsLobby = ReadStreamBool(stream);
    const u32 index = u32(question & 0xFF);
    if (stream.HasFailed() || WithoutTry(question) != mQuestion || mQuestion == 0 || index >= kQuestions)
    {
        return;
    }
    if (key == mNode.GetKey())
    {
        mHasDouble = true;
        return;
    }
    LobbyContent content;
    const bool hasLobby =
        ownsLobby && ReadLobbyContent(stream, sender, content) && content.mSeats[0].mContact.mKey == key;
    person.mIsServer = hasLobby && content.IsServer();
    person.mPing = u16(std::min(mNode.GetNow() - mAsked[index], OnlinePerson::kNoPing - 1u));
    CopyOnlineName(person.mName, name);
    u32 place = 0;
    while (place < mPeople.GetCount() && mPeople[place].mUser != person.mUser)
    {
        ++place;
    }
    if (place == kMostPeople)
    {
        const auto getAddress = [](const Source &source) { return source.mAddress.mAddress; };
        const auto getTime = [](const Source &source) { return source.mHeard; };
        const u32 index = FindOldestOfCrowd(mSources, getAddress, getTime);
        mPeople.RemoveArrayElements(index);
        mSources.RemoveArrayElements(index);
        --place;
    }
    if (place == mPeople.GetCount() && (!mPeople.GrowAndAppend(person) || !mSources.GrowAndAppend({})))
    {
        mPeople.TruncateArray(place);
        return;
    }
    if (mSources[place].mQuestion == mQuestion) // either machine may have been in the middle of a long frame
    {
        person.mPing = std::min(person.mPing, mPeople[place].mPing);
    }
    mPeople[place] = person;
    mSources[place] = {key, sender, mNode.GetNow(), mQuestion};
    if (hasLobby)
    {
        content.mSeats[0].mContact.mAddress = sender;
        mNode.Lobbies().OnFound(std::move(content));
    }
}

OnlineContact OnlinePeople::FindContact(u64 user) const
{
    for (u32 i = 0; i < mPeople.GetCount(); ++i)
    {
        if (mPeople[i].mUser == user)
        {
            return {mSources[i].mKey, mSources[i].mAddress};
        }
    }
    return {};
}

// Answering

void OnlinePeople::Answer(const SocketAddress &asker, u64 question, u64 wantedLobby)
{
    char name[OnlinePerson::kNameSize] = "";
    CopyStringBounded(name, mNode.GetName(), sizeof name);
    const bool isInside = mNode.Lobbies().IsMember(wantedLobby, mNode.GetUser());
    const u64 lobby = isInside ? wantedLobby : mNode.Lobbies().GetPublicLobby();
    const LobbyContent *shown = mNode.Lobbies().GetShown();
    const auto word = LineWord::Presence;
    MemoryStream stream;
    WriteStreamBytes(stream, sizeof word, &word);
    WriteStreamBytes(stream, sizeof question, &question);
    WriteStreamBytes(stream, sizeof(PublicKey), &mNode.GetKey());
    WriteStreamBytes(stream, sizeof name, name);
    WriteStreamBytes(stream, sizeof lobby, &lobby);
    WriteStreamBool(stream, shown);
    if (shown)
    {
        WriteLobbyContent(stream, *shown);
    }
    mNode.Lines().SendBare(asker, stream.GetData());
}

void OnlinePeople::Receive()
{
    if (mNode.GetNow() - mNetworksFound >= kNetworksLife)
    {
        FindNetworks();
    }
    u32 answers = 0;
    for (u32 i = 0; i < kMostQuestions && answers < kMostAnswers && mSocket != kNoSocket; ++i)
    {
        QuestionMessage question;
        u32 size;
        SocketAddress sender;
        const SocketResult result =
            ReceiveDatagram(mSocket, {reinterpret_cast<u8 *>(&question), sizeof question}, size, sender);
        if (result == SocketResult::TooLong)
        {
            continue;
        }
        if (result != SocketResult::Done)
        {
            return;
        }
        if (size == sizeof question && question.mWord == LineWord::Question && question.mRoom == mRoom &&
            WithoutTry(question.mQuestion) != mQuestion && IsInOwnNetwork(sender.mAddress) &&
            mAskers.Take(sender.mAddress, mNode.GetNow()))
        {
            // Genuine questions are broadcast, so they come from our own networks. An answer is larger than its
            // question, and could otherwise be directed at any forged address.
            Answer(sender, question.mQuestion, question.mLobby);
            ++answers;
        }
    }
}

void OnlinePeople::Update()
{
    const u32 now = mNode.GetNow();
    if (mQuestionsLeft > 0 && now - mLastQuestion >= kQuestionInterval)
    {
        SendQuestion();
    }
    for (u32 i = 0; i < mPeople.GetCount(); ++i)
    {
        if (now - mSources[i].mHeard >= kPersonLife)
        {
            mPeople.RemoveArrayElements(i);
            mSources.RemoveArrayElements(i--);
        }
    }
}
}

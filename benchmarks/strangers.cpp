// An attacker with many keys sends a player 10,000 datagrams a second. Measures what that costs in each of the player's
// frames, in the first minute and in the fifth. The benchmark has its own clock.

#include "bench.h"

#include "net/node/online_node.h"
#include "tests/support/test_clock.h"

#include <cstdio>
#include <memory>
#include <unistd.h>
#include <vector>

namespace Kovra
{
namespace
{
struct Copy
{
    explicit Copy(u32 number)
    {
        u8 seed[SigningKey::kSeedSize] = {u8(number), 55};
        mKey = MakeSigningKey(seed);
        mNode.Start({.mKey = &mKey, .mRoom = u32(getpid()), .mThisMachineOnly = true});
        mNode.Connect();
    }
    SigningKey mKey;
    OnlineNode mNode;
};
}

void Bench_strangers()
{
    constexpr u32 kKeys = 100, kFrames = 5 * 60 * 60, kDatagrams = 167; // a frame
    const TestClock clock;
    Copy victim(0);
    const OnlineContact contact = {victim.mNode.GetKey(), victim.mNode.Lines().GetOwnAddress()};
    std::vector<std::unique_ptr<Copy>> strangers;
    for (u32 i = 1; i <= kKeys; ++i)
    {
        strangers.push_back(std::make_unique<Copy>(i));
        strangers.back()->mNode.Lines().Learn(contact);
    }
    f64 minutes[5] = {};
    u32 all = 0;
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        TestClock::Advance(1.0 / 60);
        u32 next = frame, sent = 0;
        for (u32 tries = 0; sent < kDatagrams && tries < 10 * kDatagrams; ++tries)
        {
            // Most strangers have to call repeatedly, because the player has no room for so many.
            OnlineNode &node = strangers[next++ % kKeys]->mNode;
            const bool hasLine = node.Lines().HasLine(victim.mNode.GetUser());
            const u8 packet[1000] = {};
            node.SendPacket(victim.mNode.GetUser(), {packet, sent == 0 ? 1000u : 0}, PacketKind::Plain);
            sent += hasLine;
        }
        for (u32 i = frame % 4; i < kKeys; i += 4)
        {
            strangers[i]->mNode.RunEvents();
        }
        all += sent;
        const f64 begin = GetWorkedTime();
        victim.mNode.RunEvents();
        minutes[frame / (kFrames / 5)] += (GetWorkedTime() - begin) / (kFrames / 5);
    }
    std::printf("%-44s %u\n", "datagrams of strangers a second", all / 300);
    ReportBenchmark("a frame with 10,000 datagrams of strangers", minutes[0], 0, 1e-3);
    ReportBenchmark("the same five minutes later", minutes[4], 0, 1e-3);
}
}

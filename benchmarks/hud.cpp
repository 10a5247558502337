// The pages over the fort while the player aims, is hit and has marked 32 of the dead: what they cost in a frame beyond
// the world. Only the time of the main thread counts.

#include "frontend/hud/hud.h"
#include "bench.h"
#include "core/time/frame_timer.h"
#include "data/fort/fort_plan.h"
#include "fort_game.h"
#include "frontend/hud/player_hud.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/tagging.h"
#include "gui/core/open_pages.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/gui.h"
#include "render/core/renderer.h"

#include <algorithm>
#include <cstdio>

namespace Kovra
{
static constexpr u32 kMarkers = 32, kFrames = 300;

static void MarkTheDead()
{
    const ActorClient &player = *FindLocalPlayerActor();
    // Set on the Actor with the same id, since FindLocalPlayerActor returns the ActorClient.
    FindActor(player.GetId())->mDowned.mIsInvulnerable = true;
    const Vector3 ahead = player.GetFacing();
    for (u32 i = 0; i < kMarkers; ++i)
    {
        // Four rows of eight: i = 9 stands at -5 and -9.5.
        FortGame::AddDrudge(At(-7 + 2 * f32(i % 8), -11 + 1.5f * f32(i / 8), 0), ahead);
    }
    // Gives the new actors a frame before the loop goes through the ActorClients.
    FortGame::Step();
    u32 count = 0;
    for (const ActorClient *character : GetActorClients())
    {
        // Takes the first 32 characters of another team, whether they were added above or came
        // with the level.
        if (character->GetTeam() != player.GetTeam() && count < kMarkers)
        {
            AddTag(character->GetId(), kNoEntity, false, true);
            ++count;
        }
    }
    for (EntityId attacker = 1; attacker <= 4; ++attacker)
    {
        // The ids 1 to 4 are simply counted, and each hit lies that many units ahead of the
        // player.
        GetPlayerHUD()->AddHitIndicator(attacker, player.GetPosition() + ahead * f32(attacker));
    }
}

void Bench_hud()
{
    FortGame game("-subwindow -winsize=1280,720");
    MarkTheDead();
    // These are sums over all frames, so the reports give averages and not best times.
    f64 update = 0, pages = 0, drawing = 0;
    const auto measure = [](f64 &total, auto &&work)
    {
        const f64 start = GetWorkedTime();
        work();
        total += GetWorkedTime() - start;
    };
    const auto draw = []
    {
        DrawOpenPages(false);
        // Flushing belongs to the measured work, or quads still waiting to be drawn would be left
        // out.
        FlushOverlayDrawing();
    };
    for (u32 frame = 0; frame < kFrames; ++frame)
    {
        // The loop calls the parts of a frame itself and not FortGame::Step, so it has to count
        // the frames too.
        ++gFrameTimer.mFrameCounter;
        measure(update, UpdateHUD);
        measure(pages, UpdateGUI);
        // Drawing needs an open frame pass, but opening and closing it stay outside the measured
        // time.
        BeginFramePass();
        measure(drawing, draw);
        EndFramePass();
    }
    ReportBenchmark("HUD: its values, a frame", update / kFrames, 0, 0.2e-3);
    ReportBenchmark("HUD: its pages", pages / kFrames, 0, 0.15e-3);
    ReportBenchmark("HUD: drawing, 32 markers", drawing / kFrames, 0, 0.15e-3);
    ReportBenchmark("HUD: all of it", (update + pages + drawing) / kFrames, 0, 0.5e-3);
}
}

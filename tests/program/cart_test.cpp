// The powder cart of the last attack.

#include "data/level/breakables.h"
#include "data/level/fort_plan.h"
#include "data/level/objectives.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/objects/containers/container_entity.h"
#include "render/core/view_drivers.h"
#include "tests/program/fort_people.h"
#include "tests/program/look.h"
#include "world/flow/players.h"

#include <cstdio>

namespace Kovra
{
static constexpr EntityId kCart = 2795;

static void LookFrom(GameDriver &game, const Vector3 &eye, const Vector3 &target, const char *name)
{
    ASSERT_TRUE(game.Run("Player.FlyCam 1"));
    ApplyCamera({eye, MatrixFromDirection(Normalised(target - eye))});
    Look(game, name);
    ASSERT_TRUE(game.Run("Player.FlyCam 0"));
}

TEST(Cart, DISABLED_Looks)
{
    GameDriver game({.mWidth = 1280, .mHeight = 720, .mShadowDetail = 3, .mHasEffects = true, .mDrawsWorld = false});
    ASSERT_TRUE(game.StartLevel("Fort/Fort"));
    Actor &player = *FindActor(FindLocalCharacter());
    player.SetActorOptionByte(true);
    game.Wait(0.5f);
    EmptyTheFort(game);
    LookFrom(game, At(14, -44, 3), At(0, -32, -2), "cart_bridge");
    LookFrom(game, At(0, -40, 1.7f), At(0, -25, 0.5f), "cart_bridge_on");
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(0, -35, 0.1f), {});
    game.Wait(1);
    std::printf("stands at %.2f\n", double(-player.GetPosition().y));
    SendEntityMessage(player, CreateEntityMessage(MessageId::ReplaceFirstPart, WordPayload{kWhole}), kCart);
    const auto getPlace = [] { return FindContainer(kCart)->GetPlace(); };
    const auto tell = [&](const char *when)
    {
        const Vector3 place = getPlace();
        std::printf("%s: %.2f %.2f %.2f\n", when, double(place.x), double(place.z), double(-place.y));
    };
    for (u32 second = 0; second < 8; ++second)
    {
        game.Wait(1);
        tell("rolls");
    }
    LookFrom(game, getPlace() + At(3.5f, 4, 0.8f), getPlace(), "cart_near");
    LookFrom(game, getPlace() + At(-4, -2, 2.2f), getPlace(), "cart_behind");
    LookFrom(game, At(14.6f, 14.2f, 18.7f), getPlace(), "cart_tower");
    game.Wait(51.5f);
    tell("on the bridge");
    gLogicHooks.mPlaceObject(FindLocalCharacter(), At(-9, -15, 5), {});
    LookFrom(game, At(-9, -15, 6.7f), getPlace(), "cart_on_bridge");
    FindContainer(kCart)->DamageMember(0, 1000, getPlace());
    for (u32 step = 0; step < 5; ++step)
    {
        game.Wait(step == 0 ? 0.1f : 0.4f);
        LookFrom(game, At(-9, -15, 6.7f), At(0, -35, 0), ("cart_blast_" + std::to_string(step)).c_str());
    }
    game.Wait(5);
    LookFrom(game, At(0, -25, 1.7f), At(0, -38, -1), "cart_gap");
    LookFrom(game, At(14, -44, 3), At(0, -32, -2), "cart_gap_side");
    EXPECT_EQ(game.TakeOutput(), "");
}
}

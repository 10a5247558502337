#include "game/objects/ghost_image.h"
#include "render/core/view.h"
#include "tests/game/character_fixture.h"

namespace Kovra
{
using GhostImages = CharacterTest;

TEST_F(GhostImages, AreSeenFromAfarAndGoBeforeWhoeverComesNear)
{
    LoadBoxModel("Box");
    LoadBlueprints(0xBE07CD4E, {{HashName("Ghost"), 0, {}}});
    Actor &somebody = *new Actor(kNoEntity);
    somebody.SetModelPartWord(HashName("Box"), 0);
    StartObject(somebody);
    const Actor &player = AddCharacter(kFirstPlayer, {0, 0, 10});
    SetViewPosition({0, -1.6f, 12});

    auto *ghost = new GhostImage(kNoEntity);
    ghost->ReapplyState();
    ghost->ReplicateState(kNoEntity, true);
    const auto &seen = *static_cast<const GhostImageClient *>(FindPlacedObject(ghost->GetId()));
    Bounds box;
    seen.GetBounds(box);
    EXPECT_GT(box.x.mMin, box.x.mMax) << "there is none yet";

    const Vector3 place = {0, -1, 3};
    ghost->Show(somebody.GetId(), place, {});
    ASSERT_NE(seen.GetModel(), nullptr);
    EXPECT_FALSE(seen.IsDrawn());
    Play(0.1f);
    EXPECT_TRUE(seen.IsDrawn());
    seen.GetBounds(box);
    EXPECT_LT(Length3(box.GetCentre() - place), 0.01f);

    const auto putPlayer = [&](const Vector3 &position)
    {
        FindActorClient(player.GetId())->SetTransform(position, {});
        Play(1);
    };
    putPlayer({0, 0, 4});
    EXPECT_FALSE(seen.IsDrawn());
    putPlayer({0, 0, 10});
    EXPECT_TRUE(seen.IsDrawn());
    ghost->Hide();
    Play(0.5f);
    EXPECT_TRUE(seen.IsDrawn()) << "it takes its time";
    Play(6);
    EXPECT_FALSE(seen.IsDrawn());
}
}

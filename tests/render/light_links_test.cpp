#include "render/lights/light_links.h"

#include <gtest/gtest.h>

namespace Kovra
{
TEST(LightLinks, AnObjectKeepsItsStrongestLights)
{
    LightSlots slots;
    LightObjects lights[6];
    for (u32 i = 0; i < 5; ++i)
    {
        LinkLight(slots, lights[i], static_cast<f32>(i + 1));
    }
    LinkLight(slots, lights[5], 2); // as strong as the weakest
    EXPECT_EQ(slots.mUsed, 4u);
    EXPECT_EQ(lights[0].mCount, 0u);
    EXPECT_EQ(lights[5].mCount, 0u);
    for (u32 i = 1; i < 5; ++i)
    {
        EXPECT_EQ(lights[i].mCount, 1u);
        EXPECT_EQ(lights[i].mObjects[0].mSlots, &slots);
    }
}

TEST(LightLinks, ALightListsOnlySoMany)
{
    LightObjects light;
    std::vector<LightSlots> things(65);
    for (LightSlots &thing : things)
    {
        LinkLight(thing, light, 1);
    }
    EXPECT_EQ(light.mCount, 64u);
    EXPECT_EQ(things[64].mLights[0], &light);
}

TEST(LightLinks, FacesAreThoseThatTheBoxTouches)
{
    const auto getFaces = [](const Vector3 &c, f32 r) {
        return GetLightFaces({}, {{c.x - r, c.x + r}, {c.y - r, c.y + r}, {c.z - r, c.z + r}});
    };
    EXPECT_EQ(getFaces({10, 0, 0}, 0.5f), u32(kFacePlusX));
    EXPECT_EQ(getFaces({0, -10, 0}, 0.5f), u32(kFaceMinusY));
    EXPECT_EQ(getFaces({}, 1), 63u);
    EXPECT_EQ(getFaces({5, 0, 5}, 1), u32(kFacePlusX | kFacePlusZ));
}
}

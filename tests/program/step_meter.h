#pragma once

#include "animation/animation_tree.h"
#include "animation/character/action_clips.h"
#include "animation/clip_tags.h"
#include "game/characters/actor_client.h"
#include "physics/collision/ray_cast.h"
#include "render/models/model_instance.h"

#include <algorithm>
#include <cstdio>
#include <gtest/gtest.h>
#include <vector>

namespace Kovra
{
/// Measures how far a character's feet slide on the ground, frame by frame.
class StepMeter
{
public:
    void Look(const ActorClient &character)
    {
        for (u32 i = 0; i < 2; ++i)
        {
            ModelPlace foot;
            EXPECT_TRUE(character.GetModel()->GetBoneModelSpaceTransform(kFeet[i], foot, true));
            const RayQuery query{.mStart = foot.mPosition + kWorldUp * 0.3f, .mDirection = kWorldDown, .mLength = 1};
            RayHit ground;
            const bool isLow = RayTestStaticWorld(query, ground) && ground.mDistance - 0.3f < kRaised;
            const bool stands = isLow && GetTagShare(character.GetModel()->GetAnimationTree(),
                                                     i == 0 ? ClipTag::LeftFootStands : ClipTag::RightFootStands,
                                                     u32(kFeet[i])) > 0.5f;
            if (stands && !mIsDown[i])
            {
                mCameDown[i] = foot.mPosition;
                mSlides.push_back(0);
                mStep[i] = mSlides.size() - 1;
            }
            mIsDown[i] = stands;
            mLow += isLow;
            mStood += stands;
            if (stands)
            {
                const Vector3 way = foot.mPosition - mCameDown[i];
                mSlides[mStep[i]] = std::max(mSlides[mStep[i]], Length3({way.x, 0, way.z}));
            }
        }
    }

    f32 GetWorst() const { return mSlides.empty() ? 0 : *std::max_element(mSlides.begin(), mSlides.end()); }

    void Print(const char *who, const char *what) const
    {
        std::printf("%-9s %-14s low %4u stood %4u cm:", who, what, mLow, mStood);
        for (const f32 slide : mSlides)
        {
            std::printf(" %.0f", double(100 * slide));
        }
        std::printf("\n");
    }

    std::vector<f32> mSlides; // metres, for each step
    u32 mStood = 0;           // frames in which a foot stood, for both feet
    u32 mLow = 0;             // frames in which a foot was near the ground

private:
    static constexpr i32 kFeet[2] = {17, 20};
    static constexpr f32 kRaised = 0.105f; // metres; an ankle that is higher has left the ground

    bool mIsDown[2] = {};
    size_t mStep[2] = {};
    Vector3 mCameDown[2];
};
}

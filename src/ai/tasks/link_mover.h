#pragma once

#include "ai/tasks/follow_path.h"

namespace Kovra
{
/// Crosses links that can't be walked: vaults low walls, steps down from ledges, and leaps. Characters only.
class LinkMover final : public PathMover
{
public:
    using PathMover::PathMover;

    bool CanHandle() override;
    bool CanBeLeft() const override { return false; }
    void OnEnter() override;
    void Update(f32 step) override;
    void OnExit() override { ShowLanding(true); }

private:
    void ShowLanding(bool isShown);
    bool BeginMove();
    void DropDown();
    void Finish();

    Vector3 mStart, mEnd;
    Vector3 mWay;      // level unit vector
    u16 mType = 0;     // NavLinkType
    u32 mEndPoint = 0; // of the path
    f32 mTime = 0;     // seconds since it began
    bool mHasBegun = false, mFalls = false;
};

/// Crosses links for which a guidance entity is needed: that leads the agent over.
class LedLinkMover final : public PathMover
{
public:
    using PathMover::PathMover;

    bool CanHandle() override;
    bool CanBeLeft() const override { return false; }
    void OnEnter() override;
    void Update(f32 step) override;
    void OnExit() override;

private:
    EntityId mGuide = kNoEntity;
    u16 mStartNode = 0; // of the graph
    u32 mEndPoint = 0;  // of the path
};
}

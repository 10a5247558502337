#pragma once

// The classes of the moves that a character makes with others and with things, for move_table.cpp.

#include "game/moves/moves/moves_list.h"

namespace Kovra
{
// Bodies: body_moves.cpp. The bearer's move starts the body's, and both play clips that fit together. Once he has the
// body, both stand at his position.

class GrabBodyMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
};

class PickupBodyMove final : public GameMove
{
public:
    PickupBodyMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;

    NameHash mInteraction = 0; // set by the grab

protected:
    void Tick(f32 time) override;
};

class DropBodyMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    void LetGo();

    bool mHasBody = false;
};

/// Moves of a dead body.
class BodyMove : public GameMove
{
public:
    BodyMove(GameMoveManager &manager, NameHash id, MoveKind kind);

protected:
    /// Looks in the body's own move set, then in its bearer's.
    bool FindBodyAnimation(NameHash attribute);
    /// Moves the body to its bearer.
    void FollowBearer();
};

class GrabbedMove final : public BodyMove
{
public:
    using BodyMove::BodyMove;
    bool Begin(const MoveRequestView &view) override;
};

class PickedUpMove final : public BodyMove
{
public:
    PickedUpMove(GameMoveManager &manager, NameHash id, MoveKind kind);
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    /// Ends the move early: the bearer doesn't wait for its end.
    void EndEarly() { mExitsWithoutInput = true; }

    NameHash mInteraction = 0; // set by the grab

protected:
    bool HasMoveInput() const override { return false; }
};

class CarriedMove final : public BodyMove
{
public:
    using BodyMove::BodyMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
};

class DroppedMove final : public BodyMove
{
public:
    using BodyMove::BodyMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
};

// Kills from behind: stealth_moves.cpp.

class StealthKillMove final : public TraversalMove
{
public:
    using TraversalMove::TraversalMove;
    /// Returns true only if he goes down himself.
    bool CanBeInterruptedBy(const MoveRequestView &view) override;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    void Strike();
    bool IsStruck(const ActorClient &other) const;
    void LetVictimGo();

    EntityId mVictim = kNoEntity;
    bool mHasStruck = false;
};

class StealthKilledMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool CanBeInterruptedBy(const MoveRequestView &) override { return false; }
    bool Begin(const MoveRequestView &view) override;
    void End() override;
    void Finish() override;
};

class SuicideMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

// Things: use_moves.cpp.

class MountMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    EntityId mTurret = kNoEntity;
};

class DismountMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    EntityId mTurret = kNoEntity;
};

class TurretTurnMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

class SearchCorpseMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

private:
    EntityId mCorpse = kNoEntity;
    bool mHasSearched = false;
};

class UseCrateMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;

private:
    EntityId mCrate = kNoEntity;
    bool mHasTaken = false;
};

// Going down and being helped up: revive_moves.cpp.

class ToIncapacitatedMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool Begin(const MoveRequestView &view) override;
};

/// Leaves him lying there, with his pistol.
class ToPlayerIncapacitatedMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;
    void ApplyOwnerStance(u32 tags) override;
};

/// Move of a character who revives another: he kneels down, works, gets up. His flags say how far he is.
class ReviveMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;
    bool IsFinished() override;

private:
    bool IsGoingOn() const;
    bool IsNewsUnderWay() const;

    f32 mBeginTime = -1e30f; // game time
};

class ReviveEndMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;
};

/// Makes a fallen character get up again.
class ResurrectMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool CanStart(const MoveRequestView &) override { return true; }
    bool Begin(const MoveRequestView &view) override;
    Move *Update() override;
    void End() override;
    void Finish() override;

private:
    Vector3 mDirection;
    bool mIsRising = false;
    bool mIsRestored = false;
};

// Reactions of an AI: reaction_moves.cpp.

/// Plays one of several clips, each once before any is repeated.
class VariantMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

class GrenadeReactionMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool CanBeInterruptedBy(const MoveRequestView &view) override;
    bool GetMoveDirection(Vector3 &outDirection, SpeedClass &outSpeedClass) const override;
    bool Begin(const MoveRequestView &view) override;

private:
    Vector3 mLeap; // direction; zero: he ducks
};

class AITurnMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

/// Plays a template of animations, perhaps at a given place.
class TemplateMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
    void End() override;
    void Finish() override;

protected:
    bool GetMotionVelocity(f32 time, Vector3 &outVelocity) override;
};
}

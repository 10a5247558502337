#pragma once

// The classes of the moves that a character makes with others and with things, for move_table.cpp.

#include "game/moves/moves/moves_list.h"

namespace Kovra
{
// Bodies: body_moves.cpp. The bearer's move starts the body's, and both play clips that fit together: from the moment
// when he has it both stand on the same place, his.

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

/// What is done with a dead body.
class BodyMove : public GameMove
{
public:
    BodyMove(GameMoveManager &manager, NameHash id, MoveKind kind);

protected:
    /// From its own move set, else from that of whoever has it.
    bool FindBodyAnimation(NameHash attribute);
    /// It goes where its bearer is.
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
    /// Its bearer doesn't wait for the end.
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

// From behind: stealth_moves.cpp.

class StealthKillMove final : public TraversalMove
{
public:
    using TraversalMove::TraversalMove;
    /// Only when he goes down himself.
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

/// Then he lies there, with his pistol.
class ToPlayerIncapacitatedMove final : public StanceMove
{
public:
    using StanceMove::StanceMove;
    bool CanAutoStart() override;
    bool Begin(const MoveRequestView &view) override;
    void ApplyOwnerStance(u32 tags) override;
};

/// Of whoever helps: he kneels down, works, gets up. His flags say how far it is.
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

/// Who has fallen rises again.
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

// What an AI shows: reaction_moves.cpp.

/// One of several clips, each once before any comes again.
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
    Vector3 mThreat; // zero: from nowhere
};

class AITurnMove final : public GameMove
{
public:
    using GameMove::GameMove;
    bool Begin(const MoveRequestView &view) override;
};

/// Whatever a template of animations says, perhaps at a place.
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

#pragma once

// The contacts of an island as rows of its solver: at each point one impulse along the normal, which only pushes, and
// two across it for friction.
//
// A row needs the velocities that the row before it has left, so solving one at a time keeps the processor waiting. But
// rows of different bodies are independent. The contacts of two bodies form a group; four groups that share no moving
// body form a batch, and are solved at once, one in each lane of a Float4. A group goes into the first batch with room
// after those of its bodies' earlier groups. So each body meets its rows in the order in which they were added, and the
// result is that of solving them one by one.

#include "core/containers/dynamic_array.h"
#include "core/maths/float4.h"
#include "physics/body_id.h"
#include "physics/collision/contacts.h"
#include "physics/solver_body.h"

namespace Kovra
{
struct PhysicsBody;

/// Combined material of the two surfaces that touch.
struct ContactMaterial
{
    f32 mRestitution;
    f32 mFriction;
};

struct SolverContact : ContactPoint
{
    Vector3 mImpulse; // on A: the solver's start value, and its result in the end
    // For the caller: A and B.
    PhysicsBody *mBody = nullptr;
    BodyId mOther = kNoBody;
};

/// A vector in each lane.
struct WideVector
{
    Float4 x, y, z;
};

/// The effect of an impulse along one direction at a contact.
struct ContactAxis
{
    WideVector mDirection;
    WideVector mLeverA, mLeverB;       // arm x direction
    WideVector mResponseA, mResponseB; // the spin that an impulse of 1 gives
    Float4 mMass;                      // the impulse that changes the velocity by 1; 0 in an empty lane
    Float4 mTarget;                    // the wanted velocity of A relative to B
    Float4 mImpulse;                   // so far
};

struct ContactRow
{
    ContactAxis mNormal;
    ContactAxis mTangents[2];
    Float4 mDeepBias; // the shift that the position pass is to make; 0 for shallow contacts
    Float4 mPositionImpulse;
};

class ContactSolver
{
public:
    /// Removes all contacts and keeps the memory.
    void Clear();

    /// a, b: indices of solver bodies, of which the first is the static world. The normal points towards a. The
    /// contacts of two bodies should follow each other.
    void AddContactRow(u32 a, u32 b, const SolverContact &contact, const ContactMaterial &material);

    /// Makes all rows start from zero.
    void ForgetImpulses();

    /// Call it after adding the last row. Applies the start impulses of the rows. The bodies must not move in memory
    /// from here on.
    void PrepareContactRows(Span<SolverBody> bodies);

    /// One iteration.
    void SolveVelocities();
    void SolvePositions();

    /// Returns all contacts with their impulses, in the order in which they were added. Call it after the last
    /// iteration.
    Span<const SolverContact> FinishContacts();

private:
    static constexpr u32 kLanes = 4;
    static constexpr u32 kMostPoints = 4; // of a group

    struct Group
    {
        u32 mA = 0, mB = 0;
        u32 mFirstContact = 0, mContactCount = 0;
        ContactMaterial mMaterial{};
    };

    struct Batch
    {
        SolverBody *mA[kLanes], *mB[kLanes];
        Float4 mInverseMassA, mInverseMassB;
        Float4 mFriction;
        u32 mFirstRow, mRowCount;
    };

    struct BatchPlan
    {
        Group mGroups[kLanes];
        u32 mCount = 0;
    };

    bool PlanBatches(Span<const SolverBody> bodies);
    bool PrepareBatch(const BatchPlan &plan, Span<SolverBody> bodies);
    template <auto Solve, SolverMotion SolverBody::*kMotion>
    void SolveBatch(const Batch &batch);

    DynamicArray<SolverContact> mContacts;
    DynamicArray<Group> mGroups;
    DynamicArray<u32> mFirstFreeBatches; // for each body, the index after the last batch that moves it
    DynamicArray<BatchPlan> mPlans;
    DynamicArray<Batch> mBatches; // one for each plan
    DynamicArray<u32> mDeepBatches;
    DynamicArray<ContactRow> mRows;
};
}

#include "physics/contact_solver.h"

#include "core/containers/resize_array.h"

#include <algorithm>

namespace Kovra
{
/// Metres. So much overlap is left alone: it keeps a contact from step to step.
static constexpr f32 kAllowedDepth = 0.003f;
/// The part of what is beyond it that a step removes. The bodies are shifted for that. Speed that parted them would
/// stay when they are apart, and make a stack sway.
static constexpr f32 kBiasFactor = 0.4f;
/// Metres per step. Slower things don't bounce, or they would never lie still.
static constexpr f32 kSlowestBounce = 0.01f;

static WideVector operator+(const WideVector &a, const WideVector &b)
{
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}

static WideVector operator-(const WideVector &a, const WideVector &b)
{
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

static WideVector operator*(Float4 s, const WideVector &v)
{
    return {s * v.x, s * v.y, s * v.z};
}

static Float4 Dot3(const WideVector &a, const WideVector &b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

static WideVector Cross3(const WideVector &a, const WideVector &b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

static WideVector Select(Mask4 mask, const WideVector &a, const WideVector &b)
{
    return {mask ? a.x : b.x, mask ? a.y : b.y, mask ? a.z : b.z};
}

/// Transposes four vectors, one per register, so that each lane holds one of them.
static WideVector ToLanes(Float4 a, Float4 b, Float4 c, Float4 d)
{
    const Float4 abLow = __builtin_shufflevector(a, b, 0, 4, 1, 5), cdLow = __builtin_shufflevector(c, d, 0, 4, 1, 5);
    const Float4 abHigh = __builtin_shufflevector(a, b, 2, 6, 3, 7), cdHigh = __builtin_shufflevector(c, d, 2, 6, 3, 7);
    return {__builtin_shufflevector(abLow, cdLow, 0, 1, 4, 5),
            __builtin_shufflevector(abLow, cdLow, 2, 3, 6, 7),
            __builtin_shufflevector(abHigh, cdHigh, 0, 1, 4, 5)};
}

/// get: returns the Vector3 of a lane.
template <class Get>
static WideVector Gather(Get &&get)
{
    const Vector3 a = get(0), b = get(1), c = get(2), d = get(3);
    return {Float4{a.x, b.x, c.x, d.x}, Float4{a.y, b.y, c.y, d.y}, Float4{a.z, b.z, c.z, d.z}};
}

/// get: returns the number of a lane.
template <class Get>
static Float4 GatherNumbers(Get &&get)
{
    return Float4{get(0), get(1), get(2), get(3)};
}

namespace
{
using Lanes = SolverBody *[4];
using MotionOfBody = SolverMotion SolverBody::*;

/// The velocities or the corrections of four bodies.
struct WideMotion
{
    WideVector mLinear, mAngular;
};

/// Data of four bodies that is needed to prepare rows.
struct WideBody
{
    explicit WideBody(const Lanes &bodies);

    WideVector ApplyInertia(const WideVector &v) const
    {
        return v.x * mInverseInertia[0] + v.y * mInverseInertia[1] + v.z * mInverseInertia[2];
    }

    WideMotion mVelocity;
    WideVector mInverseInertia[3];
    WideVector mPosition, mGravity;
    Float4 mInverseMass;
};
}

static WideMotion LoadMotion(const Lanes &bodies, MotionOfBody motion)
{
    const auto linear = [&](u32 lane) { return Load4(&(bodies[lane]->*motion).mLinear.x); };
    const auto angular = [&](u32 lane) { return Load4(&(bodies[lane]->*motion).mAngular.x); };
    return {ToLanes(linear(0), linear(1), linear(2), linear(3)),
            ToLanes(angular(0), angular(1), angular(2), angular(3))};
}

/// Bodies that nothing moves may stand in several lanes. They get back what they had.
static void StoreVectors(const Lanes &bodies, MotionOfBody motion, Vector3 SolverMotion::*half, const WideVector &v)
{
    const Float4 low = __builtin_shufflevector(v.x, v.y, 0, 4, 1, 5),
                 high = __builtin_shufflevector(v.x, v.y, 2, 6, 3, 7);
    const auto store = [&](u32 lane, Float4 value)
    { *reinterpret_cast<Float4 *>(&(bodies[lane]->*motion.*half)) = value; };
    store(0, __builtin_shufflevector(low, v.z, 0, 1, 4, 4));
    store(1, __builtin_shufflevector(low, v.z, 2, 3, 5, 5));
    store(2, __builtin_shufflevector(high, v.z, 0, 1, 6, 6));
    store(3, __builtin_shufflevector(high, v.z, 2, 3, 7, 7));
}

static void StoreMotion(const Lanes &bodies, MotionOfBody motion, const WideMotion &wide)
{
    StoreVectors(bodies, motion, &SolverMotion::mLinear, wide.mLinear);
    StoreVectors(bodies, motion, &SolverMotion::mAngular, wide.mAngular);
}

WideBody::WideBody(const Lanes &bodies)
    : mVelocity(LoadMotion(bodies, &SolverBody::mVelocity)),
      mPosition(Gather([&](u32 lane) { return bodies[lane]->mPosition; })),
      mGravity(Gather([&](u32 lane) { return bodies[lane]->mGravity; })),
      mInverseMass(GatherNumbers([&](u32 lane) { return bodies[lane]->mInverseMass; }))
{
    for (u32 i = 0; i < 3; ++i)
    {
        const auto row = [&](u32 lane) { return Load4(&bodies[lane]->mInverseInertia.mAxes[i].x); };
        mInverseInertia[i] = ToLanes(row(0), row(1), row(2), row(3));
    }
}

void ContactSolver::Clear()
{
    mContacts.TruncateArray(0);
    mGroups.TruncateArray(0);
    mFirstFreeBatches.TruncateArray(0);
    mPlans.TruncateArray(0);
    mBatches.TruncateArray(0);
    mDeepBatches.TruncateArray(0);
    mRows.TruncateArray(0);
}

void ContactSolver::AddContactRow(u32 a, u32 b, const SolverContact &contact, const ContactMaterial &material)
{
    const Group *last = mGroups.IsEmpty() ? nullptr : mGroups.end() - 1;
    const bool goesOn = last && last->mA == a && last->mB == b && last->mContactCount < kMostPoints;
    if (goesOn || mGroups.GrowAndAppend({a, b, mContacts.GetCount(), 0, material}))
    {
        mGroups[mGroups.GetCount() - 1].mContactCount += mContacts.GrowAndAppend(contact);
    }
}

void ContactSolver::ForgetImpulses()
{
    for (SolverContact &contact : mContacts)
    {
        contact.mImpulse = {};
    }
}

bool ContactSolver::PlanBatches(Span<const SolverBody> bodies)
{
    if (!ResizeArray(mFirstFreeBatches, bodies.mCount))
    {
        return false;
    }
    // Looking further back would fill few more lanes, and take ever longer in a large island.
    constexpr u32 kLookBack = 256;
    u32 firstOpen = 0;
    for (const Group &group : mGroups)
    {
        while (firstOpen < mPlans.GetCount() &&
               (mPlans[firstOpen].mCount == kLanes || firstOpen + kLookBack < mPlans.GetCount()))
        {
            ++firstOpen;
        }
        u32 index = std::max({firstOpen, mFirstFreeBatches[group.mA], mFirstFreeBatches[group.mB]});
        while (index < mPlans.GetCount() && mPlans[index].mCount == kLanes)
        {
            ++index;
        }
        if (index == mPlans.GetCount() && !mPlans.GrowAndAppend({}))
        {
            return false;
        }
        mPlans[index].mGroups[mPlans[index].mCount++] = group;
        for (const u32 body : {group.mA, group.mB})
        {
            mFirstFreeBatches[body] = bodies[body].mInverseMass > 0 ? index + 1 : 0;
        }
    }
    return true;
}

static void PrepareAxis(ContactAxis &axis, const WideVector &direction, const WideBody &a, const WideBody &b,
                        const WideVector &point, Mask4 isUsed)
{
    axis.mDirection = direction;
    axis.mLeverA = Cross3(point - a.mPosition, direction);
    axis.mLeverB = Cross3(point - b.mPosition, direction);
    axis.mResponseA = a.ApplyInertia(axis.mLeverA);
    axis.mResponseB = b.ApplyInertia(axis.mLeverB);
    const Float4 yield =
        a.mInverseMass + b.mInverseMass + Dot3(axis.mLeverA, axis.mResponseA) + Dot3(axis.mLeverB, axis.mResponseB);
    axis.mMass = (isUsed & (yield > 0)) ? 1 / yield : Float4{};
}

/// Returns the direction of sliding, so that one axis does most of the friction. Returns any direction across the
/// normal if nothing slides.
static WideVector GetTangent(const WideVector &normal, const WideVector &sliding)
{
    constexpr f32 kSlowest = 1e-6f;
    const Float4 zero{};
    const Mask4 isSteep = normal.x * normal.x + normal.z * normal.z < 0.01f;
    const WideVector across = Select(isSteep, {-normal.y, normal.x, zero}, {normal.z, zero, -normal.x});
    const WideVector tangent = Select(Dot3(sliding, sliding) > kSlowest * kSlowest, sliding, across);
    const Float4 square = Dot3(tangent, tangent);
    return 1 / GatherNumbers([&](u32 lane) { return __builtin_sqrtf(square[lane]); }) * tangent;
}

[[gnu::flatten]] static void PrepareContactRow(ContactRow &row, const WideBody &a, const WideBody &b,
                                               const SolverContact *(&contacts)[4], Mask4 isUsed, Float4 restitution)
{
    const WideVector point = Gather([&](u32 lane) { return contacts[lane]->mPoint; });
    const WideVector normal = Gather([&](u32 lane) { return contacts[lane]->mNormal; });
    const Float4 depth = GatherNumbers([&](u32 lane) { return contacts[lane]->mDepth; });
    const auto getVelocity = [&point](const WideBody &body)
    { return body.mVelocity.mLinear + Cross3(body.mVelocity.mAngular, point - body.mPosition); };
    const WideVector velocity = getVelocity(a) - getVelocity(b);
    const Float4 parting = Dot3(velocity, normal);

    const Float4 zero{};
    // Gravity comes between the solver and the next move. The rows meet it ahead, or bodies would sink into the ground
    // and creep down slopes. A gap may close.
    const WideVector againstGravity = b.mGravity - a.mGravity;
    const Float4 holding = Min4(depth, Max4(Dot3(againstGravity, normal), zero));
    const Float4 bounce = parting < -kSlowestBounce ? -parting * restitution : zero;
    PrepareAxis(row.mNormal, normal, a, b, point, isUsed);
    row.mNormal.mTarget = bounce > 0 ? Max4(bounce, holding) : holding;
    row.mDeepBias = kBiasFactor * Max4(depth - kAllowedDepth, zero);
    row.mPositionImpulse = zero;

    const WideVector tangent = GetTangent(normal, velocity - parting * normal);
    PrepareAxis(row.mTangents[0], tangent, a, b, point, isUsed);
    PrepareAxis(row.mTangents[1], Cross3(tangent, normal), a, b, point, isUsed);
    const WideVector impulse = Gather([&](u32 lane) { return contacts[lane]->mImpulse; });
    row.mNormal.mImpulse = Max4(Dot3(impulse, normal), zero);
    for (ContactAxis &axis : row.mTangents)
    {
        axis.mImpulse = Dot3(impulse, axis.mDirection);
        axis.mTarget = Dot3(againstGravity, axis.mDirection);
    }
}

bool ContactSolver::PrepareBatch(const BatchPlan &plan, Span<SolverBody> bodies)
{
    const Group(&groups)[kLanes] = plan.mGroups;
    Batch batch{};
    for (u32 lane = 0; lane < kLanes; ++lane)
    {
        batch.mA[lane] = &bodies[groups[lane].mA];
        batch.mB[lane] = &bodies[groups[lane].mB];
        batch.mRowCount = std::max(batch.mRowCount, groups[lane].mContactCount);
    }
    const WideBody a(batch.mA), b(batch.mB);
    batch.mInverseMassA = a.mInverseMass;
    batch.mInverseMassB = b.mInverseMass;
    batch.mFriction = GatherNumbers([&](u32 lane) { return groups[lane].mMaterial.mFriction; });
    batch.mFirstRow = mRows.GetCount();
    const Float4 restitution = GatherNumbers([&](u32 lane) { return groups[lane].mMaterial.mRestitution; });

    bool isDeep = false;
    for (u32 i = 0; i < batch.mRowCount; ++i)
    {
        static constexpr SolverContact kNone{{{}, kWorldUp, 0}, {}};
        const SolverContact *contacts[kLanes];
        Mask4 isUsed{};
        for (u32 lane = 0; lane < kLanes; ++lane)
        {
            isUsed[lane] = i < groups[lane].mContactCount ? -1 : 0;
            contacts[lane] = isUsed[lane] ? &mContacts[groups[lane].mFirstContact + i] : &kNone;
        }
        ContactRow row;
        PrepareContactRow(row, a, b, contacts, isUsed, restitution);
        isDeep |= GetMaskBits(row.mDeepBias > 0) != 0;
        if (!mRows.GrowAndAppend(row))
        {
            return false;
        }
    }
    return mBatches.GrowAndAppend(batch) && (!isDeep || mDeepBatches.GrowAndAppend(mBatches.GetCount() - 1));
}

namespace
{
/// The two bodies of each lane while their rows are solved.
struct WidePair
{
    Float4 GetVelocity(const ContactAxis &axis) const
    {
        return Dot3(axis.mDirection, mA.mLinear - mB.mLinear) +
               (Dot3(axis.mLeverA, mA.mAngular) - Dot3(axis.mLeverB, mB.mAngular));
    }

    /// Applies what the sum has changed by.
    void SetImpulse(const ContactAxis &axis, Float4 &sum, Float4 newSum)
    {
        ApplyImpulse(axis, newSum - sum);
        sum = newSum;
    }

    void ApplyImpulse(const ContactAxis &axis, Float4 change)
    {
        mA.mLinear = mA.mLinear + change * mInverseMassA * axis.mDirection;
        mB.mLinear = mB.mLinear - change * mInverseMassB * axis.mDirection;
        mA.mAngular = mA.mAngular + change * axis.mResponseA;
        mB.mAngular = mB.mAngular - change * axis.mResponseB;
    }

    WideMotion mA, mB;
    Float4 mInverseMassA, mInverseMassB;
};
}

static void SolveContactRows(Span<ContactRow> rows, WidePair &pair, Float4 friction)
{
    const auto getWanted = [&pair](const ContactAxis &axis)
    { return axis.mImpulse + (axis.mTarget - pair.GetVelocity(axis)) * axis.mMass; };
    // All normals first. After just one of them a box seems to tip, and friction would answer that.
    for (ContactRow &row : rows)
    {
        pair.SetImpulse(row.mNormal, row.mNormal.mImpulse, Max4(getWanted(row.mNormal), Float4{}));
    }
    for (ContactRow &row : rows)
    {
        const Float4 limit = friction * row.mNormal.mImpulse;
        for (ContactAxis &axis : row.mTangents)
        {
            pair.SetImpulse(axis, axis.mImpulse, Min4(Max4(getWanted(axis), -limit), limit));
        }
    }
}

static void SolveContactPositions(Span<ContactRow> rows, WidePair &pair, Float4)
{
    for (ContactRow &row : rows)
    {
        const ContactAxis &axis = row.mNormal;
        const Float4 wanted = row.mPositionImpulse + (row.mDeepBias - pair.GetVelocity(axis)) * axis.mMass;
        pair.SetImpulse(axis, row.mPositionImpulse, row.mDeepBias > 0 ? Max4(wanted, Float4{}) : Float4{});
    }
}

static void ApplyFirstImpulses(Span<ContactRow> rows, WidePair &pair, Float4)
{
    for (const ContactRow &row : rows)
    {
        pair.ApplyImpulse(row.mNormal, row.mNormal.mImpulse);
        pair.ApplyImpulse(row.mTangents[0], row.mTangents[0].mImpulse);
        pair.ApplyImpulse(row.mTangents[1], row.mTangents[1].mImpulse);
    }
}

/// Flattened, so that the motions stay in registers from row to row.
template <auto Solve, SolverMotion SolverBody::*kMotion>
[[gnu::flatten]] void ContactSolver::SolveBatch(const Batch &batch)
{
    WidePair pair{
        LoadMotion(batch.mA, kMotion), LoadMotion(batch.mB, kMotion), batch.mInverseMassA, batch.mInverseMassB};
    Solve({&mRows[batch.mFirstRow], batch.mRowCount}, pair, batch.mFriction);
    StoreMotion(batch.mA, kMotion, pair.mA);
    StoreMotion(batch.mB, kMotion, pair.mB);
}

void ContactSolver::PrepareContactRows(Span<SolverBody> bodies)
{
    // If out of memory, the step continues with the existing batches.
    bool hasMemory = PlanBatches(bodies);
    for (const BatchPlan &plan : mPlans)
    {
        hasMemory = hasMemory && PrepareBatch(plan, bodies);
    }
    for (const Batch &batch : mBatches)
    {
        SolveBatch<ApplyFirstImpulses, &SolverBody::mVelocity>(batch);
    }
}

void ContactSolver::SolveVelocities()
{
    for (const Batch &batch : mBatches)
    {
        SolveBatch<SolveContactRows, &SolverBody::mVelocity>(batch);
    }
}

void ContactSolver::SolvePositions()
{
    for (const u32 index : mDeepBatches)
    {
        SolveBatch<SolveContactPositions, &SolverBody::mCorrection>(mBatches[index]);
    }
}

Span<const SolverContact> ContactSolver::FinishContacts()
{
    for (u32 index = 0; index < mBatches.GetCount(); ++index)
    {
        const Batch &batch = mBatches[index];
        for (u32 i = 0; i < batch.mRowCount; ++i)
        {
            const ContactRow &row = mRows[batch.mFirstRow + i];
            const auto getImpulse = [](const ContactAxis &axis) { return axis.mImpulse * axis.mDirection; };
            const WideVector sum =
                getImpulse(row.mNormal) + getImpulse(row.mTangents[0]) + getImpulse(row.mTangents[1]);
            for (u32 lane = 0; lane < kLanes; ++lane)
            {
                if (const Group &group = mPlans[index].mGroups[lane]; i < group.mContactCount)
                {
                    mContacts[group.mFirstContact + i].mImpulse = {sum.x[lane], sum.y[lane], sum.z[lane]};
                }
            }
        }
    }
    return mContacts;
}
}

#include "ai/navigation/route_settings.h"

#include "core/streams/record_fields.h"

#include <new>

namespace Kovra
{
// Each class begins its record with a version, 0. The rest of a record with another version can't be read, and the
// fields keep their defaults.

static bool IsKnownVersion(RecordFields &fields)
{
    return fields.Value(0u) == 0;
}

void RouteSettings::TransferFields(RecordFields &fields) const
{
    fields.Unused(4);
}

void TacticalSettings::TransferFields(RecordFields &fields) const
{
    fields(mTestsSight);
    fields.If(mTestsSight, mSightWeight, mWantsVisible, mReference);
    fields(mTestsClearance);
    fields.If(mTestsClearance, mClearanceWeight, mPreferredClearance);
    fields(mAvoids);
    fields.If(mAvoids, mAvoidWeight, mAvoidRadius, mAvoidPosition);
}

void TacticalRouteSettings::TransferFields(RecordFields &fields) const
{
    if (IsKnownVersion(fields))
    {
        RouteSettings::TransferFields(fields);
        fields(mTactics);
    }
}

void RingRouteSettings::TransferFields(RecordFields &fields) const
{
    if (IsKnownVersion(fields))
    {
        RouteSettings::TransferFields(fields);
        fields(mCentre, mRadius, mInsideWeight, mOutsideWeight);
    }
}

void FleeRouteSettings::TransferFields(RecordFields &fields) const
{
    if (mKind != RouteSettingsKind::Flee && !IsKnownVersion(fields))
    {
        return;
    }
    if (IsKnownVersion(fields))
    {
        RouteSettings::TransferFields(fields);
        fields(mThreat, mDistance);
    }
    fields.If(mKind == RouteSettingsKind::TacticalFlee, mTactics);
    fields.If(mKind == RouteSettingsKind::FleeAlong, mDirection);
    fields.If(mKind == RouteSettingsKind::FleeWithin, mAreaRadius, mAreaCentre);
}

bool ReachRouteSettings::IsKindOf(RouteSettingsKind kind) const
{
    switch (kind)
    {
    case RouteSettingsKind::Reach:
        return true;
    case RouteSettingsKind::ReachAlong:
        return mKind == kind || mKind == RouteSettingsKind::ReachDistance;
    case RouteSettingsKind::Spot:
        return mKind == kind || mKind == RouteSettingsKind::SpotAlong;
    default:
        return mKind == kind;
    }
}

/// Records are nested: each class begins with that of its base class.
static void TransferReach(RecordFields &fields, const ReachRouteSettings &settings, RouteSettingsKind kind)
{
    if (!IsKnownVersion(fields))
    {
        return;
    }
    switch (kind)
    {
    case RouteSettingsKind::ReachAlong:
        TransferReach(fields, settings, RouteSettingsKind::Reach);
        fields(settings.mDirection);
        break;
    case RouteSettingsKind::ReachDistance:
        TransferReach(fields, settings, RouteSettingsKind::ReachAlong);
        fields(settings.mDistance);
        break;
    case RouteSettingsKind::Spot:
        TransferReach(fields, settings, RouteSettingsKind::Reach);
        fields(settings.mWantsVisible);
        break;
    case RouteSettingsKind::SpotAlong:
        TransferReach(fields, settings, RouteSettingsKind::Spot);
        fields(settings.mFrom, settings.mTo);
        break;
    default:
        settings.RouteSettings::TransferFields(fields);
        fields(settings.mCostLimit);
        break;
    }
}

void ReachRouteSettings::TransferFields(RecordFields &fields) const
{
    TransferReach(fields, *this, mKind);
}

void UnseenRouteSettings::TransferFields(RecordFields &fields) const
{
    if (IsKnownVersion(fields))
    {
        RouteSettings::TransferFields(fields);
        fields(mWatched);
    }
}

void SmoothingRouteSettings::TransferFields(RecordFields &fields) const
{
    if (fields.Value(1u) <= 1)
    {
        RouteSettings::TransferFields(fields);
        fields(mJitters);
    }
}

RouteSettings *CreateRouteSettings(RouteSettingsKind kind)
{
    switch (kind)
    {
    case RouteSettingsKind::Tactical:
        return new (std::nothrow) TacticalRouteSettings;
    case RouteSettingsKind::Ring:
        return new (std::nothrow) RingRouteSettings;
    case RouteSettingsKind::Flee:
    case RouteSettingsKind::TacticalFlee:
    case RouteSettingsKind::FleeAlong:
    case RouteSettingsKind::FleeWithin:
        return new (std::nothrow) FleeRouteSettings(kind);
    case RouteSettingsKind::Reach:
    case RouteSettingsKind::ReachAlong:
    case RouteSettingsKind::ReachDistance:
    case RouteSettingsKind::Spot:
    case RouteSettingsKind::SpotAlong:
        return new (std::nothrow) ReachRouteSettings(kind);
    case RouteSettingsKind::Unseen:
        return new (std::nothrow) UnseenRouteSettings;
    case RouteSettingsKind::Smoothing:
        return new (std::nothrow) SmoothingRouteSettings;
    }
    return nullptr;
}
}

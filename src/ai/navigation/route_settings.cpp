#include "ai/navigation/route_settings.h"

#include "core/streams/primitives.h"

#include <new>

namespace Kovra
{
// Each class begins its record with a version, 0. The rest of a record with another version can't be read, and the
// fields keep their defaults.

static bool IsKnownVersion(Stream &stream)
{
    return ReadStreamU32(stream) == 0;
}

void RouteSettings::Read(Stream &stream)
{
    ReadStreamU32(stream);
}

void RouteSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
}

void TacticalSettings::Read(Stream &stream)
{
    mTestsSight = ReadStreamBool(stream);
    if (mTestsSight)
    {
        mSightWeight = ReadStreamF32(stream);
        mWantsVisible = ReadStreamBool(stream);
        LoadNodeParameter(stream, mReference);
    }
    mTestsClearance = ReadStreamBool(stream);
    if (mTestsClearance)
    {
        mClearanceWeight = ReadStreamF32(stream);
        mPreferredClearance = ReadStreamF32(stream);
    }
    mAvoids = ReadStreamBool(stream);
    if (mAvoids)
    {
        mAvoidWeight = ReadStreamF32(stream);
        LoadNodeParameter(stream, mAvoidRadius);
        LoadNodeParameter(stream, mAvoidPosition);
    }
}

void TacticalSettings::Write(Stream &stream) const
{
    WriteStreamBool(stream, mTestsSight);
    if (mTestsSight)
    {
        WriteStreamF32(stream, mSightWeight);
        WriteStreamBool(stream, mWantsVisible);
        SaveNodeParameter(stream, mReference);
    }
    WriteStreamBool(stream, mTestsClearance);
    if (mTestsClearance)
    {
        WriteStreamF32(stream, mClearanceWeight);
        WriteStreamF32(stream, mPreferredClearance);
    }
    WriteStreamBool(stream, mAvoids);
    if (mAvoids)
    {
        WriteStreamF32(stream, mAvoidWeight);
        SaveNodeParameter(stream, mAvoidRadius);
        SaveNodeParameter(stream, mAvoidPosition);
    }
}

void TacticalRouteSettings::Read(Stream &stream)
{
    if (IsKnownVersion(stream))
    {
        RouteSettings::Read(stream);
        mTactics.Read(stream);
    }
}

void TacticalRouteSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    RouteSettings::Write(stream);
    mTactics.Write(stream);
}

void RingRouteSettings::Read(Stream &stream)
{
    if (IsKnownVersion(stream))
    {
        RouteSettings::Read(stream);
        LoadNodeParameter(stream, mCentre);
        mRadius = ReadStreamF32(stream);
        mInsideWeight = ReadStreamF32(stream);
        mOutsideWeight = ReadStreamF32(stream);
    }
}

void RingRouteSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    RouteSettings::Write(stream);
    SaveNodeParameter(stream, mCentre);
    WriteStreamF32(stream, mRadius);
    WriteStreamF32(stream, mInsideWeight);
    WriteStreamF32(stream, mOutsideWeight);
}

void FleeRouteSettings::Read(Stream &stream)
{
    if (mKind != RouteSettingsKind::Flee && !IsKnownVersion(stream))
    {
        return;
    }
    if (IsKnownVersion(stream))
    {
        RouteSettings::Read(stream);
        LoadNodeParameter(stream, mThreat);
        mDistance = ReadStreamF32(stream);
    }
    if (mKind == RouteSettingsKind::TacticalFlee)
    {
        mTactics.Read(stream);
    }
    else if (mKind == RouteSettingsKind::FleeAlong)
    {
        LoadNodeParameter(stream, mDirection);
    }
    else if (mKind == RouteSettingsKind::FleeWithin)
    {
        mAreaRadius = ReadStreamF32(stream);
        LoadNodeParameter(stream, mAreaCentre);
    }
}

void FleeRouteSettings::Write(Stream &stream) const
{
    if (mKind != RouteSettingsKind::Flee)
    {
        WriteStreamU32(stream, 0);
    }
    WriteStreamU32(stream, 0);
    RouteSettings::Write(stream);
    SaveNodeParameter(stream, mThreat);
    WriteStreamF32(stream, mDistance);
    if (mKind == RouteSettingsKind::TacticalFlee)
    {
        mTactics.Write(stream);
    }
    else if (mKind == RouteSettingsKind::FleeAlong)
    {
        SaveNodeParameter(stream, mDirection);
    }
    else if (mKind == RouteSettingsKind::FleeWithin)
    {
        WriteStreamF32(stream, mAreaRadius);
        SaveNodeParameter(stream, mAreaCentre);
    }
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

/// Records are nested: each class first reads that of its base class.
static void ReadReach(Stream &stream, ReachRouteSettings &settings, RouteSettingsKind kind)
{
    if (!IsKnownVersion(stream))
    {
        return;
    }
    switch (kind)
    {
    case RouteSettingsKind::ReachAlong:
        ReadReach(stream, settings, RouteSettingsKind::Reach);
        LoadNodeParameter(stream, settings.mDirection);
        break;
    case RouteSettingsKind::ReachDistance:
        ReadReach(stream, settings, RouteSettingsKind::ReachAlong);
        settings.mDistance = ReadStreamF32(stream);
        break;
    case RouteSettingsKind::Spot:
        ReadReach(stream, settings, RouteSettingsKind::Reach);
        settings.mWantsVisible = ReadStreamBool(stream);
        break;
    case RouteSettingsKind::SpotAlong:
        ReadReach(stream, settings, RouteSettingsKind::Spot);
        LoadNodeParameter(stream, settings.mFrom);
        LoadNodeParameter(stream, settings.mTo);
        break;
    default:
        settings.RouteSettings::Read(stream);
        settings.mCostLimit = ReadStreamF32(stream);
        break;
    }
}

static void WriteReach(Stream &stream, const ReachRouteSettings &settings, RouteSettingsKind kind)
{
    WriteStreamU32(stream, 0);
    switch (kind)
    {
    case RouteSettingsKind::ReachAlong:
        WriteReach(stream, settings, RouteSettingsKind::Reach);
        SaveNodeParameter(stream, settings.mDirection);
        break;
    case RouteSettingsKind::ReachDistance:
        WriteReach(stream, settings, RouteSettingsKind::ReachAlong);
        WriteStreamF32(stream, settings.mDistance);
        break;
    case RouteSettingsKind::Spot:
        WriteReach(stream, settings, RouteSettingsKind::Reach);
        WriteStreamBool(stream, settings.mWantsVisible);
        break;
    case RouteSettingsKind::SpotAlong:
        WriteReach(stream, settings, RouteSettingsKind::Spot);
        SaveNodeParameter(stream, settings.mFrom);
        SaveNodeParameter(stream, settings.mTo);
        break;
    default:
        settings.RouteSettings::Write(stream);
        WriteStreamF32(stream, settings.mCostLimit);
        break;
    }
}

void ReachRouteSettings::Read(Stream &stream)
{
    ReadReach(stream, *this, mKind);
}

void ReachRouteSettings::Write(Stream &stream) const
{
    WriteReach(stream, *this, mKind);
}

void UnseenRouteSettings::Read(Stream &stream)
{
    if (IsKnownVersion(stream))
    {
        RouteSettings::Read(stream);
        LoadNodeParameter(stream, mWatched);
    }
}

void UnseenRouteSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 0);
    RouteSettings::Write(stream);
    SaveNodeParameter(stream, mWatched);
}

void SmoothingRouteSettings::Read(Stream &stream)
{
    if (ReadStreamU32(stream) <= 1)
    {
        RouteSettings::Read(stream);
        LoadNodeParameter(stream, mJitters);
    }
}

void SmoothingRouteSettings::Write(Stream &stream) const
{
    WriteStreamU32(stream, 1);
    RouteSettings::Write(stream);
    SaveNodeParameter(stream, mJitters);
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

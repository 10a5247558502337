#include "game/objects/team_beams.h"

#include "game/characters/character_types.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "play/game_settings.h"
#include "render/glow/light_shafts.h"

namespace Kovra
{
TeamBeams::~TeamBeams()
{
    for (LightShaftRecord *record : mRecords)
    {
        FreeLightShaft(record);
    }
}

static void FillRecord(LightShaftRecord &record, const TeamBeam &beam, const Vector3 &position)
{
    record.mPosition = position;
    record.mOrientation = MatrixFromDirection(kWorldUp);
    record.mStartRadius = record.mEndRadius = beam.mRadius;
    record.mStartDistance = 0;
    record.mEndDistance = beam.mHeight;
    record.mTexture = GetTextureIndex(beam.mTextures[0]);
    record.mTexture2 = GetTextureIndex(beam.mTextures[1]);
    record.mTextureScale = beam.mTextureScale;
    record.mTextureScrollRate = beam.mTextureScrollRate;
    record.mNearFadeStart = record.mNearFadeLength = 0;
    record.mFarFadeStart = 0;
    record.mFarFadeLength = 65535;
    constexpr f32 kHaze = 0.15f; // things behind the beam stay visible
    record.mColourMultiplier = {kHaze, kHaze, kHaze, 1};
}

void TeamBeams::Update(const Vector3 &position, i32 team)
{
    if (gGameSettings.mMode != GameMode::Domination)
    {
        return;
    }
    for (u32 i = 0; i < kBeams; ++i)
    {
        mRecords[i] = mRecords[i] ? mRecords[i] : AllocLightShaft();
        if (mRecords[i])
        {
            FillRecord(*mRecords[i], mBeams[i], position);
            UpdateLightShaftBounds(*mRecords[i]);
        }
    }
    SetTeamColours(team);
}

void TeamBeams::SetTeamColours(i32 team)
{
    const i32 own = GetPlayerTeam(GetLocalPlayerEntityId());
    const bool isHeld = team != kNoTeam && own != kNoTeam;
    const Vector3 colour = !isHeld ? Vector3{1, 1, 1} : team == own ? Vector3{0, 0, 1} : Vector3{1, 0, 0};
    for (LightShaftRecord *record : mRecords)
    {
        if (record)
        {
            record->mNearColour = {colour.x, colour.y, colour.z, record->mNearColour.w};
            record->mFarColour = {colour.x, colour.y, colour.z, record->mFarColour.w};
        }
    }
}
}

#pragma once

// Characters and the data that they need: damage types, a bandage, two weapons.

#include "core/text/name_hash.h"
#include "entity/core/machine_table.h"
#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/player_info.h"
#include "game/weapons/firearm.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprint_file.h"
#include "resources/blueprints/damage_types.h"
#include "tests/game/object_fixture.h"

namespace Kovra
{
inline constexpr EntityId kSecondPlayer = kFirstPlayer + 1;
inline constexpr NameHash kBase = HashName("Base"), kBullet = HashName("Bullet"), kHarmless = HashName("Harmless");
inline constexpr NameHash kBandage = HashName("Bandage"), kRounds = HashName("Rounds");
inline constexpr NameHash kRifle = HashName("Rifle"), kGun = HashName("Gun"); // single shots, and ten a second
inline constexpr NameHash kDrudge = HashName("Drudge"), kLimping = HashName("Limping"), kNobody = HashName("Nobody");

/// Records the messages to the client halves, one letter each.
inline std::string sTold;

inline void WriteCharacterData(Stream &file)
{
    using Data = BlueprintAttributeData;
    const Data harmless[] = {Data::Bool(DamageTypeAttribute::kHurtsPlayers, false)};
    const BlueprintData types[] = {
        {kBase, 0, {}}, {kBullet, kBase, {}}, {kMeleeDamage, kBase, {}}, {kHarmless, kBase, harmless}};
    const Data bandage[] = {Data::Integer(0x51DDE356, 0),
                            Data::Float(0x28B065EF, 3),
                            Data::Float(0x1A7037CF, 2),
                            Data::Float(0x7D2106EC, 30)};
    const Data rounds[] = {Data::Float(WeaponAttribute::kMaximumCount, 1000)};
    const BlueprintData items[] = {{kBandage, 0, bandage}, {kRounds, 0, rounds}};
    using namespace WeaponAttribute;
    const Data rifle[] = {Data::Integer(kItemType, 1),
                          Data::Hash(kDamageType, kBullet),
                          Data::Hash(kAmmoType, kRounds),
                          Data::Float(kBaseDamage, 40),
                          Data::Float(kFireRate, 2),
                          Data::Float(kPenetrationPower, 160),
                          Data::Float(kMaxSpread, 0),
                          Data::Float(kNearMissOfPlayers, 3),
                          Data::Integer(kPelletCount, 1),
                          Data::Integer(kClipCapacity, 10)};
    const Data gun[] = {Data::Integer(kItemType, 3),
                        Data::Hash(kDamageType, kBullet),
                        Data::Hash(kAmmoType, kRounds),
                        Data::Float(kFireRate, 10),
                        Data::Bool(kIsAutomatic, true),
                        Data::Integer(kPelletCount, 1),
                        Data::Integer(kClipCapacity, 500)};
    const BlueprintData weapons[] = {{kRifle, 0, rifle}, {kGun, 0, gun}};
    const Data drudge[] = {Data::Integer(ActorAttribute::kClassId, kActorClass)};
    const BlueprintData people[] = {{kDrudge, 0, drudge}, {kLimping, kDrudge, {}}, {kNobody, 0, {}}};
    const BlueprintCategoryData categories[] = {{kDamageTypeCategory, types, {}},
                                                {kItemCategory, items, {}},
                                                {kWeaponCategory, weapons, {}},
                                                {kActorCategory, people, {}}};
    WriteBlueprintsChunk(file, categories);
}

class CharacterTest : public ObjectTest
{
protected:
    void SetUp() override
    {
        ObjectTest::SetUp();
        InitBlueprints();
        ChunkFileWriter file;
        WriteCharacterData(file);
        MemoryStream stream(file.Finish());
        ASSERT_TRUE(ReadChunks(stream, "test.asr"));
        BuildDamageTypeIndex();
        ResetGameSettings();
        StartWeapons();
        StartCharacters();

        GameSetup setup;
        setup.mHostHandler = [](const EntityMessage &) { return false; };
        setup.mClientHandler = [](const EntityMessage &) { return false; };
        setup.mIsNetworked = true;
        setup.mPlayerCapacity = 4;
        setup.mMachineSlots = 3;
        ASSERT_TRUE(StartNetworkGame(setup));
        gMessageHooks.mSendToAllClients = [](const EntityMessage &message)
        {
            const auto *flag = message.GetPayload<FlagPayload>();
            switch (message.mId)
            {
            case MessageId::DamageTaken:
            case MessageId::PackedDamageTaken:
                sTold += 'h';
                break;
            case MessageId::SurvivedHit:
                sTold += flag->mValue ? 'a' : 'd';
                break;
            case MessageId::DeathNotice:
                sTold += 'n';
                break;
            default:
                break;
            }
        };
        sTold.clear();
    }

    void TearDown() override
    {
        ObjectTest::TearDown();
        ReleaseCharacterLevelData();
        FreeDamageTypeIndex();
        ClearBlueprints();
        ResetGameSettings();
    }

    static Actor &AddCharacter(EntityId player = kNoEntity, const Vector3 &position = {})
    {
        auto *actor = new Actor(kNoEntity);
        if (player != kNoEntity)
        {
            CreatePlayerInfo(player, 0, kNoTeam, 0)->SetCharacter(actor->GetId());
            actor->mPlayer = player;
            actor->mFlags.mIsPlayerSide = true;
        }
        actor->SetTransform(position, {}, false);
        StartObject(*actor);
        return *actor;
    }

    static std::vector<u8> Save(const Actor &actor)
    {
        MemoryStream stream;
        actor.Write(stream);
        return {stream.GetData().begin(), stream.GetData().end()};
    }
};
}

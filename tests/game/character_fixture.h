#pragma once

// Characters with what they need of data: damage types, a bandage, two weapons.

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

/// What the client halves were told, one letter each.
inline std::string sTold;

inline BlueprintAttributeData Attribute(BlueprintAttributeData attribute, NameHash name)
{
    attribute.mName = name;
    return attribute;
}

inline void WriteCharacterData(Stream &file)
{
    using Data = BlueprintAttributeData;
    const Data harmless[] = {Attribute(Data::Bool("", false), DamageTypeAttribute::kHurtsPlayers)};
    const BlueprintData types[] = {
        {kBase, 0, {}}, {kBullet, kBase, {}}, {kMeleeDamage, kBase, {}}, {kHarmless, kBase, harmless}};
    const Data bandage[] = {Attribute(Data::Integer("", 0), 0x51DDE356),
                            Attribute(Data::Float("", 3), 0x28B065EF),
                            Attribute(Data::Float("", 2), 0x1A7037CF),
                            Attribute(Data::Float("", 30), 0x7D2106EC)};
    const Data rounds[] = {Attribute(Data::Float("", 1000), WeaponAttribute::kMaximumCount)};
    const BlueprintData items[] = {{kBandage, 0, bandage}, {kRounds, 0, rounds}};
    using namespace WeaponAttribute;
    const Data rifle[] = {Attribute(Data::Integer("", 1), kItemType),
                          Attribute(Data::Hash("", kBullet), kDamageType),
                          Attribute(Data::Hash("", kRounds), kAmmoType),
                          Attribute(Data::Float("", 40), kBaseDamage),
                          Attribute(Data::Float("", 2), kFireRate),
                          Attribute(Data::Float("", 160), kPenetrationPower),
                          Attribute(Data::Float("", 0), kMaxSpread),
                          Attribute(Data::Float("", 3), kNearMissOfPlayers),
                          Attribute(Data::Integer("", 1), kPelletCount),
                          Attribute(Data::Integer("", 10), kClipCapacity)};
    const Data gun[] = {Attribute(Data::Integer("", 3), kItemType),
                        Attribute(Data::Hash("", kBullet), kDamageType),
                        Attribute(Data::Hash("", kRounds), kAmmoType),
                        Attribute(Data::Float("", 10), kFireRate),
                        Attribute(Data::Bool("", true), kIsAutomatic),
                        Attribute(Data::Integer("", 1), kPelletCount),
                        Attribute(Data::Integer("", 500), kClipCapacity)};
    const BlueprintData weapons[] = {{kRifle, 0, rifle}, {kGun, 0, gun}};
    const Data drudge[] = {Attribute(Data::Integer("", kActorClass), ActorAttribute::kClassId)};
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

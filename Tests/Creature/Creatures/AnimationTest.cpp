#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreatureAnimInstance.h"
#include "CreatureFixture.h"

class CreatureAnimation : public FCreatureFixture
{};

TEST_F(CreatureAnimation, OnlyAnAlertOrFightingCreatureIsThreatened)
{
	FTestWorld& World = OpenWorld(PlainMap);
	AKRCreature* const Creature = SpawnCreature(World, Boar, FVector(0, 10000, 0));
	UKRCreatureAnimInstance* const Animation = NewObject<UKRCreatureAnimInstance>(Creature->GetMesh());
	for (const auto& [State, bIsThreatened] : { std::pair(ECreatureState::CS_Roam, false), { ECreatureState::CS_Alert, true },
			 { ECreatureState::CS_Investigate, false }, { ECreatureState::CS_Fight, true }, { ECreatureState::CS_Flee, false } })
	{
		SetValue(Creature, TEXT("mCurrentBehaviorState"), State);
		Animation->NativeUpdateAnimation(0.1f);
		EXPECT_EQ(ValueOf<bool>(Animation, TEXT("mIsThreatened")), bIsThreatened) << int32(State);
	}
}

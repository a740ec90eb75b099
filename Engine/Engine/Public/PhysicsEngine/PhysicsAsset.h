#pragma once

#include "PhysicsEngine/BodySetup.h"
#include "PhysicsAsset.generated.h"

/** Whether the body of a bone is simulated. */
UENUM()
enum EPhysicsType : int
{
	PhysType_Default, // As its component is.
	PhysType_Kinematic,
	PhysType_Simulated,
};

/** The body of one bone. */
UCLASS(EditInlineNew)
class ENGINE_API USkeletalBodySetup : public UBodySetup
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Category=Physics)
	TEnumAsByte<EPhysicsType> PhysicsType = PhysType_Default;
};

/** The bodies of a mesh with bones. */
UCLASS(hidecategories=Object, BlueprintType, EditInlineNew, MinimalAPI)
class ENGINE_API UPhysicsAsset : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY(EditAnywhere, Instanced, Category=PhysicsAsset)
	TArray<TObjectPtr<USkeletalBodySetup>> SkeletalBodySetups;

	int32 FindBodyIndex(FName BoneName) const
	{
		return SkeletalBodySetups.IndexOfByPredicate([BoneName](const TObjectPtr<USkeletalBodySetup>& Setup) { return Setup && Setup->BoneName == BoneName; });
	}
};

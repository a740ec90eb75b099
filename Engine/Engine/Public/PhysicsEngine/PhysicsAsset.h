#pragma once

#include "PhysicsEngine/BodySetup.h"
#include "PhysicsAsset.generated.h"

/** The body of one bone. */
UCLASS(EditInlineNew)
class ENGINE_API USkeletalBodySetup : public UBodySetup
{
	GENERATED_BODY()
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

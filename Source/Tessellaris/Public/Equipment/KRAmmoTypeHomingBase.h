#pragma once

#include "Equipment/KRAmmoType.h"
#include "KRAmmoTypeHomingBase.generated.h"

/** How eagerly homing ammunition chooses a target. */
UENUM( BlueprintType )
enum class EHomingPriority : uint8
{
	HP_None,
	HP_Low,
	HP_Medium,
	HP_High,
	HP_Num UMETA( Hidden ),
};

/** A class of actors that homing ammunition can target although they have no health. */
USTRUCT( BlueprintType )
struct FKRHomingTarget
{
	GENERATED_BODY()

	UPROPERTY( EditDefaultsOnly, Category = "Homing" )
	TSubclassOf<AActor> ActorClass;

	UPROPERTY( EditDefaultsOnly, Category = "Homing" )
	EHomingPriority HomingPriority = EHomingPriority::HP_None;
};

/** Ammunition that finds a target ahead of the shooter by itself. */
UCLASS( Abstract )
class TESSELLARIS_API UKRAmmoTypeHomingBase : public UKRAmmoType
{
	GENERATED_BODY()

public:
	/**
	 * Searches for a target with the highest priority, and among equals for the nearest. What blocks the line to a target takes its place.
	 *
	 * Returns whether there is one. out_hit is then the hit on it, and otherwise the hit along the aim.
	 */
	UFUNCTION( BlueprintCallable, Category = "Homing" )
	bool GetNewHomingTarget( FHitResult& out_hit ) const;

	/** Returns whether the actor may be targeted: it must be alive or listed, and near enough to the aim. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Homing" )
	bool CanHomingHitTarget( AActor* target ) const;
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Homing" )
	EHomingPriority GetPriorityLevelForActor( AActor* actor ) const;

protected:
	/** Half the width and height of the box in which targets are searched, in centimetres. */
	UPROPERTY( EditDefaultsOnly, Category = "Homing" )
	float mHomingOverlapSize = 2000.f;

	/** The largest angle between the aim and a target, in degrees. With 0 or less, any angle is allowed. */
	UPROPERTY( EditDefaultsOnly, Category = "Homing" )
	float mHomingAngleLimit = 10.f;

	/** The first entry that fits an actor also gives its priority. */
	UPROPERTY( EditDefaultsOnly, Category = "Homing" )
	TArray<FKRHomingTarget> mHomingOverrideTargets;

private:
	const FKRHomingTarget* FindOverrideFor( const AActor& actor ) const;
	bool IsWithinHomingAngle( const AActor& target ) const;
};

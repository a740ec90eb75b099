#pragma once

#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRDamageOverTime.generated.h"

class AActor;
class UKRDamageType;

/** Describes one kind of damage over time (DOT). Only the default object of a class is read. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRDamageOverTime : public UObject
{
	GENERATED_BODY()

public:
	UKRDamageOverTime();

	/** Returns -1 for a null class. */
	UFUNCTION( BlueprintPure, Category = "Damage Over Time" )
	static float GetDamageInterval( TSubclassOf<UKRDamageOverTime> dotClass );
	UFUNCTION( BlueprintPure, Category = "Damage Over Time" )
	static TArray<UKRDamageType*> GetDamageTypes( TSubclassOf<UKRDamageOverTime> dotClass );
	UFUNCTION( BlueprintPure, Category = "Damage Over Time" )
	static bool ShouldBeAppliedToActor( TSubclassOf<UKRDamageOverTime> dotClass, AActor* actor );

	/** Returns whether the actor is valid and passes mActorFilter. */
	bool ShouldBeAppliedToActor( const AActor* actor ) const;
	/** Returns whether any of the damage types is gas. */
	bool IsGas() const;

	/** Dispatches the gameplay event for the top of the world when a player begins to take this damage. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage Over Time" )
	bool mIsRelevantToPeakGameplayAchievement = false;

	/** The seconds between two applications. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage Over Time" )
	float mDamageInterval = 1.f;

	/** Each application processes all of these, each with its own mDamageAmount. */
	UPROPERTY( EditDefaultsOnly, Instanced, Category = "Damage Over Time" )
	TArray<TObjectPtr<UKRDamageType>> mDamageTypes;

	/** Only actors of these classes and their subclasses are affected. An empty filter lets all actors through. */
	UPROPERTY( EditDefaultsOnly, Category = "Damage Over Time" )
	TArray<TSubclassOf<AActor>> mActorFilter;
};

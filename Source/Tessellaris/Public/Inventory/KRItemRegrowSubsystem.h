#pragma once

#include "KRSubsystem.h"
#include "KRItemRegrowSubsystem.generated.h"

class AKRItemPickup;

/** Lets emptied pickups grow back. It visits a limited number each second, so its cost does not grow with the world. Only the server has it. */
UCLASS()
class TESSELLARIS_API AKRItemRegrowSubsystem : public AKRSubsystem
{
	GENERATED_BODY()

public:
	AKRItemRegrowSubsystem();

	static AKRItemRegrowSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRItemRegrowSubsystem* Get( const UObject* worldContext );

	void Tick( float deltaSeconds ) override;

	/** Appends a pickup, without looking whether it is registered already. */
	void AddPickup( AKRItemPickup* pickup );
	void RemovePickup( AKRItemPickup* pickup );

private:
	/** Pickups register when they begin play, so the list is not saved. */
	UPROPERTY()
	TArray<TObjectPtr<AKRItemPickup>> mPickups;

	/** How many pickups one tick visits at most. */
	UPROPERTY( EditDefaultsOnly, Category = "Regrowth" )
	int32 mMaxPerTick = 200;

	/** Where in mPickups the next tick starts. */
	int32 mCurrentIndex = 0;
};

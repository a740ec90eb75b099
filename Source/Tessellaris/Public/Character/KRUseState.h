#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRUseState.generated.h"

class UPrimitiveComponent;

/** Describes what a player can do with the object being looked at. Each state is a subclass. */
UCLASS( BlueprintType, Blueprintable )
class TESSELLARIS_API UKRUseState : public UObject
{
	GENERATED_BODY()

public:
	/** Returns whether the object can be used in this state; false for a null state. */
	static bool CanUseInState( TSubclassOf<UKRUseState> state );

	/** Whether the state carries additional data, in an instance of its class. */
	UPROPERTY( EditDefaultsOnly, Category = "Use" )
	bool mWantAdditonalData = false;

	UPROPERTY( EditDefaultsOnly, Category = "Use" )
	bool mIsUsableState = false;
};

/** The state of an object that the player can use. */
UCLASS()
class TESSELLARIS_API UKRUseState_Valid : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_Valid() { mIsUsableState = true; }
};

/** The state of a player's interaction with a useable object. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FUseState
{
	GENERATED_BODY()

	/** Sets the state. AdditionalData is kept if the state stays the same, and replaced if it changes. */
	void SetUseState( TSubclassOf<UKRUseState> newState );

	/** An instance of the state's class; null if the state wants no additional data. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TObjectPtr<UKRUseState> AdditionalData;

	/** The location that the player aims at. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	FVector UseLocation = FVector::ZeroVector;

	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TObjectPtr<UPrimitiveComponent> UseComponent;

	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TSubclassOf<UKRUseState> State;
};

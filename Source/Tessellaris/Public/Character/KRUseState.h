#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRUseState.generated.h"

class UPrimitiveComponent;

/** What a player can do with the object that he looks at: the class says which state it is. */
UCLASS( BlueprintType, Blueprintable )
class TESSELLARIS_API UKRUseState : public UObject
{
	GENERATED_BODY()

public:
	/** False for none. */
	static bool CanUseInState( TSubclassOf<UKRUseState> state );

	/** The state has details, in an object of its class. */
	UPROPERTY( EditDefaultsOnly, Category = "Use" )
	bool mWantAdditonalData = false;

	UPROPERTY( EditDefaultsOnly, Category = "Use" )
	bool mIsUsableState = false;
};

/** The state of a player's interaction with a useable object. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FUseState
{
	GENERATED_BODY()

	/** The details are kept while the state stays the same, and new with each other state. */
	void SetUseState( TSubclassOf<UKRUseState> newState );

	/** Of the state's class; null if it wants none. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TObjectPtr<UKRUseState> AdditionalData;

	/** Where the player aims. */
	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	FVector UseLocation = FVector::ZeroVector;

	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TObjectPtr<UPrimitiveComponent> UseComponent;

	UPROPERTY( BlueprintReadWrite, Category = "Use" )
	TSubclassOf<UKRUseState> State;
};

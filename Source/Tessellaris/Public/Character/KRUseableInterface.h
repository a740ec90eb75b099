#pragma once

#include "Character/KRUseState.h"
#include "Internationalization/Text.h"
#include "UObject/Interface.h"
#include "KRUseableInterface.generated.h"

class AKRCharacterPlayer;
class UPrimitiveComponent;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRUseableInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by objects that a player can look at and use. */
class TESSELLARIS_API IKRUseableInterface
{
	GENERATED_BODY()

public:
	/** Sets out_useState to what the player can do with this object now. Called while the player aims at it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void UpdateUseState( AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void OnUse( AKRCharacterPlayer* byCharacter, const FUseState& state );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void OnUseStop( AKRCharacterPlayer* byCharacter, const FUseState& state );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	bool IsUseable() const;
	virtual bool IsUseable_Implementation() const { return true; }

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void StartIsLookedAt( AKRCharacterPlayer* byCharacter, const FUseState& state );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void StopIsLookedAt( AKRCharacterPlayer* byCharacter, const FUseState& state );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	FText GetLookAtDecription( AKRCharacterPlayer* byCharacter, const FUseState& state ) const;
	virtual FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const = 0;

	// The following functions concern players who have the object open.

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void RegisterInteractingPlayer( AKRCharacterPlayer* player );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Use" )
	void UnregisterInteractingPlayer( AKRCharacterPlayer* player );
};

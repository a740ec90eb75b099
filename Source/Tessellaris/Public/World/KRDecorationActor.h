#pragma once

#include "Character/KRInteractActor.h"
#include "Save/KRSaveInterface.h"
#include "KRDecorationActor.generated.h"

class UKRDecorationDescriptor;

/** A decoration that lies in the world. It says whether a player has room for it; content picks it up when OnInteract is called. */
UCLASS()
class TESSELLARIS_API AKRDecorationActor : public AKRInteractActor, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;

	TSubclassOf<UKRDecorationDescriptor> GetDecorationDescriptor() const { return mDecorationDescriptor; }

	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override { return true; }

protected:
	/** The item that this decoration is. Without one, nobody can pick it up. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, SaveGame, Replicated, Category = "Decoration" )
	TSubclassOf<UKRDecorationDescriptor> mDecorationDescriptor;

private:
	/** Returns whether the character's inventory has room for the decoration. */
	bool HasRoomFor( const AKRCharacterPlayer* character ) const;
};

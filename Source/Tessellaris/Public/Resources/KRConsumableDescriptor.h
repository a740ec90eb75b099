#pragma once

#include "Resources/KREquipmentDescriptor.h"
#include "KRConsumableDescriptor.generated.h"

class AKRCharacterPlayer;
class UAkAudioEvent;
class USkeletalMesh;

/** Describes an item that is eaten or used up. */
UCLASS()
class TESSELLARIS_API UKRConsumableDescriptor : public UKREquipmentDescriptor
{
	GENERATED_BODY()

public:
	/** Applies the item's effect to the player who consumed it. Implemented by content. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Consumable" )
	void ConsumedBy( AKRCharacterPlayer* player ) const;

	UFUNCTION( BlueprintPure, Category = "Descriptor|Consumable" )
	static USkeletalMesh* GetFPOverrideMesh( TSubclassOf<UKRConsumableDescriptor> inClass );
	UFUNCTION( BlueprintPure, Category = "Descriptor|Consumable" )
	static UStaticMesh* GetTPOverrideMesh( TSubclassOf<UKRConsumableDescriptor> inClass );

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Consumable" )
	TObjectPtr<UAkAudioEvent> mConsumeEvent;

	// The transform of the mesh in the player's hands
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Consumable" )
	float mCustomHandsMeshScale = 1.f;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Consumable" )
	FRotator mCustomRotation = FRotator::ZeroRotator;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Consumable" )
	FVector mCustomLocation = FVector::ZeroVector;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Consumable" )
	TObjectPtr<USkeletalMesh> mFPOverrideMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Consumable" )
	TObjectPtr<UStaticMesh> mTPOverrideMesh;
};

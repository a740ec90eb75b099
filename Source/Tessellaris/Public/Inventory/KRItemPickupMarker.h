#pragma once

#include "GameFramework/Info.h"
#include "Representation/KRActorRepresentationInterface.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveInterface.h"
#include "KRItemPickupMarker.generated.h"

/** Shows an item drop on the map and the compass, with the icon and the name of its item. The drop spawns, owns and destroys it. */
UCLASS()
class TESSELLARIS_API AKRItemPickupMarker : public AInfo, public IKRActorRepresentationInterface, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRItemPickupMarker();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	UFUNCTION( BlueprintPure, Category = "Pickup" )
	TSubclassOf<UKRItemDescriptor> GetItemDescriptor() const { return mItemDescriptor; }
	void SetItemDescriptor( TSubclassOf<UKRItemDescriptor> itemDescriptor );

	bool NeedTransform_Implementation() override { return true; }
	bool ShouldSave_Implementation() const override;

	UTexture2D* GetActorRepresentationTexture() override;
	UMaterialInterface* GetActorRepresentationCompassMaterial() override;
	FText GetActorRepresentationText() override;
	ERepresentationType GetActorRepresentationType() override { return ERepresentationType::RT_Crate; }

private:
	/** It is not saved: the drop sets it again after a load. */
	UPROPERTY( Replicated )
	TSubclassOf<UKRItemDescriptor> mItemDescriptor;

	/** Without one, the compass shows the icon with the material of map markers. */
	UPROPERTY( EditDefaultsOnly, Category = "Representation" )
	TObjectPtr<UMaterialInterface> mCompassMaterialInstance;
};

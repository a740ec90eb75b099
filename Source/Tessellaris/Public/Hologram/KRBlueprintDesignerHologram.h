#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRBlueprintDesignerHologram.generated.h"

/** The preview of a blueprint designer. It keeps the whole design volume free, and builds the designer's storage container as a child. */
UCLASS()
class TESSELLARIS_API AKRBlueprintDesignerHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void OnHologramTransformUpdated() override;
	/** The storage stands at its location component, wherever the message has put it. */
	void PostConstructMessageDeserialization() override;
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

protected:
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void CheckValidPlacement() override;
	void InitializeClearanceData() override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

private:
	/** Returns the recipe that the designer's class names for its storage; null if it names none, or if the hologram builds no designer. */
	TSubclassOf<UKRRecipe> GetStorageRecipe() const;

	/** The copy of the designer's component at which the storage stands. */
	UPROPERTY()
	TObjectPtr<USceneComponent> mStorageLocation;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableHologram> mStorageHologram;
};

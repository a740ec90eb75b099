#pragma once

#include "Hologram/KRFactoryHologram.h"

#include "KRTradingPostHologram.generated.h"

/**
 * The preview of the trading post, of which a world can have only one.
 *
 * Its generators, storage, terminal and workbench are child holograms that follow the building's location components. All of them are built with
 * it, also those that the tutorial's level still hides.
 */
UCLASS()
class TESSELLARIS_API AKRTradingPostHologram : public AKRFactoryHologram
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void OnHologramTransformUpdated() override;
	/** The parts stand at the location components, wherever the message has put them. */
	void PostConstructMessageDeserialization() override;
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

	/** Sets up the legs of the building's content class on a main mesh that the hologram's content has supplied. */
	UFUNCTION( BlueprintCallable, Category = "Hologram" )
	void ConfigureMainMeshComponent( UStaticMeshComponent* mainMeshComponent );

protected:
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void CheckValidPlacement() override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;
	/** Lets the hidden parts skip their build effect. */
	void PreConfigureActor( AKRBuildable* inBuildable ) override;

private:
	/** Returns the recipe that the building's class names for a child; null if there is no such child. */
	TSubclassOf<UKRRecipe> GetPartRecipe( FName name ) const;

	/** Returns whether every part is enabled and of its recipe. Only a message can make this false. */
	bool HasAllParts() const;

	/** A part without a recipe is null. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRFactoryHologram> mGeneratorHolograms[ 2 ];

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableHologram> mStorageHologram;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableHologram> mHubTerminalHologram;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableHologram> mWorkBenchHologram;

	UPROPERTY()
	TArray<TObjectPtr<USceneComponent>> mGeneratorLocations;

	UPROPERTY()
	TObjectPtr<USceneComponent> mStorageLocation;

	UPROPERTY()
	TObjectPtr<USceneComponent> mHubTerminalLocation;

	UPROPERTY()
	TObjectPtr<USceneComponent> mWorkBenchLocation;
};

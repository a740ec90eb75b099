#pragma once

#include "Hologram/KRPowerPoleHologram.h"
#include "Hologram/KRWallAttachmentHologram.h"

#include "KRPowerPoleWallHologram.generated.h"

/** The preview of a power pole that hangs on a wall. It replaces poles and splits wires as AKRPowerPoleHologram does. */
UCLASS()
class TESSELLARIS_API AKRPowerPoleWallHologram : public AKRWallAttachmentHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;

	// AKRHologram
	float GetBuildGunRangeOverride_Implementation() const override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TryUpgrade( const FHitResult& hitResult ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	void OnInvalidHitResult() override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	AActor* GetUpgradedActor() const override;
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	bool ShouldBuildGunHitWireMeshes() const override { return true; }
	void PostConstructMessageDeserialization() override;

	/** Returns the connection at which ordinary wires end. */
	UKRCircuitConnectionComponent* GetSnapConnection() const { return mSnapConnection; }

	/** Moves a location so that the pole's connection lies on the wire, and turns the pole along it. Returns false if the pole cannot split that wire. */
	bool AlignWithWire( const AKRBuildableWire* wire, FVector& location, FRotator& out_rotation ) const;

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	void CheckValidPlacement() override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

private:
	template<class TPole> friend struct TPowerPoleLogic;

	// The members mean the same as those of AKRPowerPoleHologram.

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mPowerConnectionMesh;

	EWireSplitStep mWireSplitStep = EWireSplitStep::NotStarted;

	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mSnapConnection;

	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mPowerTowerSnapConnection;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildablePowerPole> mUpgradeTarget;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableWire> mSnapWire;

	UPROPERTY( Replicated )
	TObjectPtr<AKRWireHologram> mWireHologramIn;

	UPROPERTY( Replicated )
	TObjectPtr<AKRWireHologram> mWireHologramOut;

	UPROPERTY( EditDefaultsOnly, Category = "Power Pole" )
	TSubclassOf<UKRRecipe> mDefaultPowerLineRecipe;

	TWeakObjectPtr<AKRBuildableWire> mWireWithoutCollision;
};

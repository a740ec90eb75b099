#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRPowerPoleHologram.generated.h"

class AKRBuildablePowerPole;
class AKRBuildableWire;
class AKRWireHologram;
class UKRCircuitConnectionComponent;

/** How far a pole has come with splitting a wire. */
enum class EWireSplitStep : uint8
{
	NotStarted,
	Started, // The two new wires follow the pole.
	Ready,
};

/**
 * The preview of a free-standing power pole.
 *
 * Aimed at a pole of the same type and another class, it replaces that pole. Aimed at a wire, it splits the wire: the press spawns two child wire
 * holograms from the wire's ends to the pole, and the release builds all three and dismantles the old wire.
 */
UCLASS()
class TESSELLARIS_API AKRPowerPoleHologram : public AKRBuildableHologram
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
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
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

	/** Keeps the pole under the wire that it is splitting. */
	void SlideAlongWire( const FHitResult& hitResult );

	/** The marker of the power connection, which faces the viewer. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mPowerConnectionMesh;

	EWireSplitStep mWireSplitStep = EWireSplitStep::NotStarted;

	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mSnapConnection;

	/** Null if the pole has no tower connection. */
	UPROPERTY()
	TObjectPtr<UKRCircuitConnectionComponent> mPowerTowerSnapConnection;

	/** The wire that the pole is lined up with, or is splitting. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableWire> mSnapWire;

	/** The new wires from end 0 and from end 1 of mSnapWire. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRWireHologram> mWireHologramIn;

	UPROPERTY( Replicated )
	TObjectPtr<AKRWireHologram> mWireHologramOut;

	/** The recipe of the new wires if the old one has none. */
	UPROPERTY( EditDefaultsOnly, Category = "Power Pole" )
	TSubclassOf<UKRRecipe> mDefaultPowerLineRecipe;

	UPROPERTY()
	TObjectPtr<AKRBuildablePowerPole> mUpgradeTarget;

	/** The wire whose collision this hologram has switched off, so that the aim passes through it. */
	TWeakObjectPtr<AKRBuildableWire> mWireWithoutCollision;
};

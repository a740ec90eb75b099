#pragma once

#include "Buildables/KRBuildable.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableRailroadSwitchControl.generated.h"

class UKRColoredInstanceMeshProxy;
class UKRRailroadTrackConnectionComponent;

/** The state of a switch, as its lever shows it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FSwitchData
{
	GENERATED_BODY()

	UPROPERTY()
	uint8 Position = 0;

	UPROPERTY()
	uint8 NumPositions = 1;
};

/**
 * The lever beside a railroad switch, with which a player moves the switch to its next position.
 *
 * It is bound to the track connection that it controls, and removes itself when it begins play without one. It also shows when something else moves the switch.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadSwitchControl : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildableRailroadSwitchControl();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	// AKRBuildable
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	bool IsUseable_Implementation() const override { return true; }
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	void StartIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override {}
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;
	bool CanDismantle_Implementation() const override;
	bool ShouldBlockDismantleSample_Implementation() const override;
	void Dismantle_Implementation() override;
	void OnBuildEffectFinished() override;
	void OnBuildEffectActorFinished() override;
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;

	// IKRSignificanceInterface
	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void SetupForSignificance() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	/** Binds the lever to a connection, or with null to none. Server only. */
	void SetControlledConnection( UKRRailroadTrackConnectionComponent* connection );
	UKRRailroadTrackConnectionComponent* GetControlledConnection() const { return mControlledConnection; }

	/** Moves the switch to its next position, unless a vehicle occupies it. Server only. */
	void ToggleSwitchPosition();

	UFUNCTION( BlueprintPure, Category = "Switch" )
	int32 GetSwitchPosition() const { return mSwitchData.Position; }
	UFUNCTION( BlueprintPure, Category = "Switch" )
	int32 GetNumSwitchPositions() const { return mSwitchData.NumPositions; }

	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool IsSignificant() const { return mIsSignificant; }

	/** Returns the number that tells the lever's material how to stand; 0 hides the display. */
	int16 GetVisualState() const { return mVisualState; }

protected:
	UFUNCTION()
	void OnRep_ControlledConnection();
	UFUNCTION()
	void OnRep_VisualState();

	/** Bound to the connection's delegate. */
	UFUNCTION()
	void OnSwitchPositionChanged( int32 newPosition, int32 numPositions );

	UPROPERTY( VisibleAnywhere, Category = "Switch" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mSwitchComponent;

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_ControlledConnection )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mControlledConnection;

	/** A copy of what the connection says. */
	UPROPERTY( Replicated )
	FSwitchData mSwitchData;

	UPROPERTY( ReplicatedUsing=OnRep_VisualState )
	int16 mVisualState = 0;

	bool mIsSignificant = false;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 75000.f;

private:
	/** Makes the connection know this lever. The server also follows the connection's switch from now on. */
	void BindToConnection();
	void ReleaseConnection();
	void UpdateParentBuildable();

	void UpdateVisuals();
	void UpdateVisualsNextTick();
	void ApplyVisualState( int16 state );

	/** What the mesh shows now: mVisualState, or 0 while the lever is not significant. */
	int16 mAppliedVisualState = 0;
};

#pragma once

#include "Buildables/KRBuildable.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableRailroadSignal.generated.h"

class UKRColoredInstanceMeshProxy;
class UKRRailroadTrackConnectionComponent;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRailroadSignalAspectChanged, ERailroadSignalAspect, newAspect );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnRailroadSignalBlockValidationChanged, ERailroadBlockValidation, newBlockValidation );

/**
 * A signal at the joint of two or more tracks. It guards the connections of the tracks that trains come from, and observes those of the tracks behind it.
 * The server lets it show what the block behind it allows; clients only receive the result.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadSignal : public AKRBuildable, public IKRSignificanceInterface
{
	GENERATED_BODY()

public:
	AKRBuildableRailroadSignal();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void Destroyed() override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PreUpgrade_Implementation() override;
	void OnBuildEffectFinished() override;
	void OnBuildEffectActorFinished() override;
	void ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData ) override;

	void GainedSignificance_Implementation() override;
	void LostSignificance_Implementation() override;
	void SetupForSignificance() override;
	float GetSignificanceRange() override { return mSignificanceRange; }

	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	ERailroadSignalAspect GetAspect() const { return mAspect; }
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	ERailroadBlockValidation GetBlockValidation() const { return mBlockValidation; }

	/** Return the connections on either side of the joint. On a client, only the guarded ones are known. */
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	TArray<UKRRailroadTrackConnectionComponent*> GetGuardedConnections() const;
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	TArray<UKRRailroadTrackConnectionComponent*> GetObservedConnections() const;

	/** Returns the code of the signal's appearance: 111 for an invalid block, else 30 for clear and 200 for stop, plus 2 if no signal faces the other way. */
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	int32 GetVisualState() const { return mVisualState; }

	/** Returns whether there is a block behind the signal. Server only. */
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	bool HasObservedBlock() const { return mObservedBlock.IsValid(); }
	const TWeakPtr<FKRRailroadSignalBlock>& GetObservedBlock() const { return mObservedBlock; }

	/** Returns whether another signal at the same joint faces the other way. Server only. */
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	bool IsBiDirectional() const { return mIsBiDirectional; }

	/** Returns whether the signal makes the block behind it a path block. */
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	bool IsPathSignal() const { return mIsPathSignal; }

	UFUNCTION( BlueprintPure, Category = "Significance" )
	bool IsSignificant() const { return mIsSignificant; }

	/** Let the signal guard or observe one connection. The other connections of the joint follow when the signal begins play. */
	void AddGuardedConnection( UKRRailroadTrackConnectionComponent* connection );
	void AddObservedConnection( UKRRailroadTrackConnectionComponent* connection );
	/**
	 * Lets the signal neither guard nor observe a connection any more. Without any other, it shows stop at once. Otherwise, the next rebuild of the blocks
	 * updates it. Server only.
	 */
	void RemoveConnection( UKRRailroadTrackConnectionComponent* connection );

	/** Raised on each machine when the signal's appearance has changed. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad|Signal" )
	void OnVisualStateChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Railroad|Signal" )
	void OnDrawDebugVisualState();

	UPROPERTY( BlueprintAssignable, Category = "Railroad|Signal" )
	FOnRailroadSignalAspectChanged mOnAspectChangedDelegate;

	UPROPERTY( BlueprintAssignable, Category = "Railroad|Signal" )
	FOnRailroadSignalBlockValidationChanged mOnBlockValidationChangedDelegate;

protected:
	/** Lets the connections know their signal, for the hologram of the next one. */
	UFUNCTION()
	void OnRep_GuardedConnections();
	UFUNCTION()
	void OnRep_Aspect();
	UFUNCTION()
	void OnRep_BlockValidation();
	UFUNCTION()
	void OnRep_VisualState();

	UPROPERTY( EditDefaultsOnly, Category = "Railroad|Signal" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mSignalComponent;

	/** Makes the signal raise OnDrawDebugVisualState after each change of its appearance, whether or not a player is near. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Railroad|Signal" )
	bool mDrawDebugVisualState = false;

private:
	friend class AKRRailroadSubsystem;

	/** Makes the signal guard and observe all connections of its joint. */
	void UpdateConnections();
	/** Returns whether there are tracks on both sides of the signal. */
	bool IsConnected() const { return !mGuardedConnections.IsEmpty() && !mObservedConnections.IsEmpty(); }
	/** Returns whether a train can come to the signal from inside the block. */
	bool GuardsTrackOf( const FKRRailroadSignalBlock& block ) const;
	/** Returns the ID of the graph of the first guarded track, or INDEX_NONE. */
	int32 FindTrackGraphID() const;

	void SetObservedBlock( const TWeakPtr<FKRRailroadSignalBlock>& block );
	void OnBlockChanged();

	void UpdateAspect();
	void UpdateBlockValidation();
	void UpdateDirectionality();
	void UpdateVisuals();
	/** Shows the current appearance, if a player is near. */
	void ShowVisualState();
	void UpdateVisualsAfterBuildEffect();

	/** Shows an appearance through the custom data of the mesh. */
	void ApplyVisualState( int16 state );

	/** Takes the signal off its joint, and has the blocks built anew. Does nothing on a client. */
	void DisconnectSignal();

	/** The only guarded connection in old saves. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mOwningConnection;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_GuardedConnections )
	TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>> mGuardedConnections;

	UPROPERTY( SaveGame )
	TArray<TObjectPtr<UKRRailroadTrackConnectionComponent>> mObservedConnections;

	/** The block that trains enter behind the signal. */
	TWeakPtr<FKRRailroadSignalBlock> mObservedBlock;

	UPROPERTY( ReplicatedUsing = OnRep_Aspect )
	ERailroadSignalAspect mAspect = ERailroadSignalAspect::RSA_None;

	UPROPERTY( ReplicatedUsing = OnRep_BlockValidation )
	ERailroadBlockValidation mBlockValidation = ERailroadBlockValidation::RBV_Unvalidated;

	FDelegateHandle mBlockChangedHandle;

	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Railroad|Signal" )
	bool mIsPathSignal = false;

	UPROPERTY( SaveGame )
	bool mIsBiDirectional = false;

	UPROPERTY( ReplicatedUsing = OnRep_VisualState )
	int16 mVisualState = 0;

	/** What the mesh shows on this machine: mVisualState, or 0 while no player is near. */
	int16 mAppliedVisualState = 0;

	bool mIsSignificant = false;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 75000.f;
};

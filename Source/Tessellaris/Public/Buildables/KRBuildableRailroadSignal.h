#pragma once

#include "Buildables/KRBuildable.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Rendering/KRSignificanceInterface.h"
#include "KRBuildableRailroadSignal.generated.h"

class UKRColoredInstanceMeshProxy;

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

	float GetSignificanceRange() override { return mSignificanceRange; }

	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	ERailroadSignalAspect GetAspect() const { return mAspect; }
	UFUNCTION( BlueprintPure, Category = "Railroad|Signal" )
	ERailroadBlockValidation GetBlockValidation() const { return mBlockValidation; }

	// TODO(Railroad): the guarded and the observed connections, and following the block.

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
	UFUNCTION()
	void OnRep_Aspect() { mOnAspectChangedDelegate.Broadcast( mAspect ); }
	UFUNCTION()
	void OnRep_BlockValidation() { mOnBlockValidationChangedDelegate.Broadcast( mBlockValidation ); }

	UPROPERTY( EditDefaultsOnly, Category = "Railroad|Signal" )
	TObjectPtr<UKRColoredInstanceMeshProxy> mSignalComponent;

	/** Makes the signal raise OnDrawDebugVisualState after each change of its appearance, whether or not a player is near. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Railroad|Signal" )
	bool mDrawDebugVisualState = false;

private:
	/** The block that trains enter behind the signal. */
	TWeakPtr<FKRRailroadSignalBlock> mObservedBlock;

	UPROPERTY( ReplicatedUsing = OnRep_Aspect )
	ERailroadSignalAspect mAspect = ERailroadSignalAspect::RSA_None;

	UPROPERTY( ReplicatedUsing = OnRep_BlockValidation )
	ERailroadBlockValidation mBlockValidation = ERailroadBlockValidation::RBV_Unvalidated;

	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Railroad|Signal" )
	bool mIsPathSignal = false;

	UPROPERTY( SaveGame )
	bool mIsBiDirectional = false;

	UPROPERTY( Replicated )
	int16 mVisualState = 0;

	bool mIsSignificant = false;

	UPROPERTY( EditDefaultsOnly, Category = "Significance" )
	float mSignificanceRange = 75000.f;
};

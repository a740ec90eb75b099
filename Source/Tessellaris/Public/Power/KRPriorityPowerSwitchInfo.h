#pragma once

#include "GameFramework/Info.h"
#include "KRPriorityPowerSwitchInfo.generated.h"

class AKRBuildablePriorityPowerSwitch;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSwitchInfoNameChanged, const FString&, name );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSwitchInfoIsOnChanged, bool, isOn );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnSwitchInfoPriorityChanged, int32, priority );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnSwitchInfoCircuitsChanged, int32, groupID0, int32, groupID1 );
DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnSwitchInfoRemoved );

/** Mirrors one priority power switch to every client, however far away the switch is. It is not saved: the switch spawns it when it begins play. */
UCLASS( BlueprintType, NotPlaceable )
class TESSELLARIS_API AKRPriorityPowerSwitchInfo : public AInfo
{
	GENERATED_BODY()

public:
	AKRPriorityPowerSwitchInfo();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Names the switch to mirror. Call it before the info begins play. */
	void Init( AKRBuildablePriorityPowerSwitch* prioritySwitch );

	// These two pass the value on to the switch. They do nothing on a client, or once the switch is gone.
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetPriority( int32 priority );
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetSwitchOn( bool isSwitchOn );

	/** Returns the switch's building tag if it is shown, else an empty string. */
	UFUNCTION( BlueprintPure, Category = "Power" )
	FString GetSwitchName() const { return mSwitchName; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetPriority() const { return mSwitchPriority; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsSwitchOn() const { return mIsSwitchOn; }

	// The index of the circuit group on each side of the switch; -1 for a side without a circuit.
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetCircuitGroupID0() const { return mCircuitGroupID0; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	int32 GetCircuitGroupID1() const { return mCircuitGroupID1; }

	/** Called by the server's circuit subsystem when the info leaves its list. */
	void OnRemoved() const { mOnSwitchRemovedDelegate.Broadcast(); }

	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnSwitchInfoNameChanged mOnSwitchNameChangedDelegate;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnSwitchInfoIsOnChanged mOnIsSwitchOnChangedDelegate;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnSwitchInfoPriorityChanged mOnSwitchPriorityChangedDelegate;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnSwitchInfoCircuitsChanged mOnCircuitsChangedDelegate;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnSwitchInfoRemoved mOnSwitchRemovedDelegate;

private:
	// The server's listeners on the switch.
	UFUNCTION()
	void OnSwitchBuildingTagChanged( bool hasTag, const FString& tag );
	UFUNCTION()
	void OnIsSwitchOnChanged();
	UFUNCTION()
	void OnSwitchPriorityChanged( int32 priority );
	UFUNCTION()
	void OnCircuitsChanged();

	// The server calls these too.
	UFUNCTION()
	void OnRep_SwitchName() { mOnSwitchNameChangedDelegate.Broadcast( mSwitchName ); }
	UFUNCTION()
	void OnRep_SwitchPriority() { mOnSwitchPriorityChangedDelegate.Broadcast( mSwitchPriority ); }
	UFUNCTION()
	void OnRep_IsSwitchOn() { mOnIsSwitchOnChangedDelegate.Broadcast( mIsSwitchOn ); }
	UFUNCTION()
	void OnRep_GroupIDX() { mOnCircuitsChangedDelegate.Broadcast( mCircuitGroupID0, mCircuitGroupID1 ); }

	/** Server only. */
	TWeakObjectPtr<AKRBuildablePriorityPowerSwitch> mPrioritySwitch;

	UPROPERTY( ReplicatedUsing = OnRep_SwitchName )
	FString mSwitchName;

	UPROPERTY( ReplicatedUsing = OnRep_SwitchPriority )
	int32 mSwitchPriority = 0;

	UPROPERTY( ReplicatedUsing = OnRep_IsSwitchOn )
	bool mIsSwitchOn = false;

	UPROPERTY( ReplicatedUsing = OnRep_GroupIDX )
	int32 mCircuitGroupID0 = INDEX_NONE;

	UPROPERTY( ReplicatedUsing = OnRep_GroupIDX )
	int32 mCircuitGroupID1 = INDEX_NONE;
};

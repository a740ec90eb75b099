#pragma once

#include "Buildables/KRBuildableCircuitBridge.h"
#include "Buildables/KRBuildingTagInterface.h"
#include "KRBuildableCircuitSwitch.generated.h"

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FOnBuildingTagChanged, bool, hasTag, const FString&, tag );

/** A bridge that players switch on and off, and can give a name. It starts switched off. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableCircuitSwitch : public AKRBuildableCircuitBridge, public IKRBuildingTagInterface
{
	GENERATED_BODY()

public:
	AKRBuildableCircuitSwitch( const FObjectInitializer& objectInitializer = FObjectInitializer::Get() );

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	bool IsBridgeActive() const override { return mIsSwitchOn; }

	// IKRBuildingTagInterface
	bool HasBuildingTag_Implementation() const override { return mHasBuildingTag; }
	void SetHasBuildingTag_Implementation( bool hasBuildingTag ) override;
	FString GetBuildingTag_Implementation() const override { return mBuildingTag; }
	/** Ignores a tag that differs from the current one only in case. */
	void SetBuildingTag_Implementation( const FString& buildingTag ) override;

	/** Flips the switch. On the server, the groups are rebuilt before they tick next. */
	UFUNCTION( BlueprintCallable, Category = "Power" )
	void SetSwitchOn( bool isSwitchOn );
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsSwitchOn() const { return mIsSwitchOn; }
	UFUNCTION( BlueprintPure, Category = "Power" )
	bool IsSwitchConnected() const { return IsBridgeConnected(); }

	// These are broadcast on the server and on clients.
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnCircuitBridgeChanged mOnIsSwitchOnChanged;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnCircuitBridgeChanged mOnIsConnectedChanged;
	UPROPERTY( BlueprintAssignable, Category = "Power" )
	FOnBuildingTagChanged mOnBuildingTagChanged;

protected:
	void OnRep_IsBridgeConnected() override;

	// Events for content, each called just before the matching broadcast.
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnIsSwitchOnChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnIsSwitchConnectedChanged();
	UFUNCTION( BlueprintImplementableEvent, Category = "Power" )
	void OnBuildingTagChanged( bool hasTag, const FString& tag );

private:
	// The server calls these too.
	UFUNCTION()
	void OnRep_IsSwitchOn();
	UFUNCTION()
	void OnRep_HasBuildingTag() { OnRep_BuildingTag(); }
	UFUNCTION()
	void OnRep_BuildingTag();

	/** Tells the production indicator whether the switch is on, off or not connected. */
	void BroadcastProductionStatus() const;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_IsSwitchOn )
	bool mIsSwitchOn = false;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_HasBuildingTag )
	bool mHasBuildingTag = false;

	UPROPERTY( SaveGame, ReplicatedUsing = OnRep_BuildingTag )
	FString mBuildingTag;
};

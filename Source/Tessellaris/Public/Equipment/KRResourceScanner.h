#pragma once

#include "Equipment/KREquipment.h"
#include "KRResourceScanner.generated.h"

class AKRResourceNodeBase;
class UKRResourceDescriptor;

/** Resource nodes of one kind that lie close together. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FNodeClusterData
{
	GENERATED_BODY()

	UPROPERTY( BlueprintReadOnly, Category = "Resource Scanner" )
	TArray<TObjectPtr<AKRResourceNodeBase>> Nodes;

	/** The mean of the nodes' locations. */
	UPROPERTY( BlueprintReadOnly, Category = "Resource Scanner" )
	FVector MidPoint = FVector::ZeroVector;

	UPROPERTY( BlueprintReadOnly, Category = "Resource Scanner" )
	TSubclassOf<UKRResourceDescriptor> ResourceDescriptor;
};

/**
 * The tool with which a player finds resource nodes. Every player character has one, and it is equipped while he plays.
 *
 * A short press of its key scans for the resource that was selected last. While the key is held longer, the player selects another. A scan shows the
 * nearest clusters of nodes on the player's own compass for some time. It runs on his machine only.
 */
UCLASS()
class TESSELLARIS_API AKRResourceScanner : public AKREquipment
{
	GENERATED_BODY()

public:
	AKRResourceScanner();

	void BeginPlay() override;
	void Tick( float deltaSeconds ) override;
	void UnEquip() override;

	UFUNCTION( BlueprintPure, Category = "Resource Scanner" )
	TSubclassOf<UKRResourceDescriptor> GetResourceDescriptorToScanFor() const { return mResourceDescriptorToScanFor; }
	/** Selects the resource. This ends the selection that a long press has opened. */
	UFUNCTION( BlueprintCallable, Category = "Resource Scanner" )
	void SetResourceDescriptorToScanFor( TSubclassOf<UKRResourceDescriptor> inClass );
	/** Returns the resources that the players have unlocked for scanning. */
	UFUNCTION( BlueprintPure, Category = "Resource Scanner" )
	TArray<TSubclassOf<UKRResourceDescriptor>> GetScannableResources() const;
	UFUNCTION( BlueprintCallable, Category = "Resource Scanner" )
	void SetPressingScan( bool isPressingScan ) { mIsPressingScan = isPressingScan; }

	/** Shows a cluster on this machine's compass, and its nodes on the map. PlayClusterEffects calls this. */
	UFUNCTION( BlueprintCallable, Category = "Resource Scanner" )
	void CreateResourceNodeRepresentations( const FNodeClusterData& cluster );

	/** Gives the nearest clusters of the selected resource that have a node which the players can scan for, the nearest first. */
	void GetClosetClusters( TArray<FNodeClusterData>& out_closestClusters ) const;
	/** Splits each cluster that has a node near the player into its nodes. */
	void SplitNearbyClusters( TArray<FNodeClusterData>& clusters ) const;
	const TArray<FNodeClusterData>& GetNodeClusters() const { return mNodeClusters; }

protected:
	void AddEquipmentActionBindings() override;

	UFUNCTION( NetMulticast, Unreliable )
	void Multicast_ScanReleased();
	UFUNCTION( Server, Reliable )
	void Server_ScanReleased();
	virtual void OnScanPressed();
	virtual void OnScanReleased();

	/** Lets the player select a resource. Returns whether the selection has opened. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Scanner" )
	bool ShowResourceDescriptorSelectUI();
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Scanner" )
	void CloseResourceDescriptorSelectUI();
	/** Receives the result of a scan, and calls CreateResourceNodeRepresentations for each cluster. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Scanner" )
	void PlayClusterEffects( const TArray<FNodeClusterData>& clusters );
	UFUNCTION( BlueprintImplementableEvent, Category = "Resource Scanner" )
	void PlayScanReleasedEffect();

	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	TSubclassOf<UKRResourceDescriptor> mResourceDescriptorToScanFor;

	/** How many clusters a scan shows at most, before they are split. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	int32 mNrOfClosestClustersToMark = 3;

	/** The world time at which the key went down. */
	float mLastPressedTimeStamp = 0.f;

	/** The seconds after which a press opens the selection. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	float mHoldDownDurationForUI = 0.5f;

	bool mIsPressingScan = false;

	/** Whether the current press has opened the selection. */
	bool mIsWaitingForSelectionUI = false;

	/** The longest gap between two nodes of a cluster. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	float mDistBetweenNodesInCluster = 1000.f;

	/** A cluster with a node that is nearer than this to the player is split. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	float mUnclusterRange = 30000.f;

	/** The seconds for which a scan shows its results. */
	UPROPERTY( EditDefaultsOnly, Category = "Resource Scanner" )
	float mRepresentationLifeSpan = 25.f;

	/** All nodes that were in the world when the scanner began play. */
	UPROPERTY( Transient )
	TArray<FNodeClusterData> mNodeClusters;

private:
	void Input_Scan( const FInputActionValue& actionValue );
	/** Returns whether the game currently keeps the player from scanning. */
	bool IsScanDisabled() const;
	void GenerateNodeClusters();
	/** Plays the effect of a scan once on every machine. */
	void ScanReleased();
};

#pragma once

#include "Buildables/KRBuildablePipeHyperAttachment.h"
#include "Pipes/KRPipeHyperInterface.h"
#include "Pipes/KRPipeHyperJunctionConnectionInfo.h"
#include "KRBuildablePipeHyperJunction.generated.h"

class USplineComponent;
struct FPipeHyperWay;

/** One way through a junction. Distances along it are measured from Connection0. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRPipeHyperJunctionPath
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> Connection0;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Hyper Tube" )
	TObjectPtr<UKRPipeConnectionComponentBase> Connection1;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Hyper Tube" )
	TObjectPtr<USplineComponent> SplineComponent;
};

/** What a junction remembers for one traveller. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FKRPipeHyperJunctionPipeData : public FKRPipeHyperBasePipeData
{
	GENERATED_BODY()

	/** The index of his path in the junction's JunctionPaths. */
	UPROPERTY()
	int32 TravelRouteIndex = 0;
};

DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FOnPipeHyperJunctionConnectionInfoChanged, const FKRPipeHyperJunctionConnectionInfo&, connectionInfo );

/**
 * Leads each traveller along one of several paths: to the exit that he has chosen, or else to the default exit. Where several entries match, the last wins.
 *
 * The functions that read a traveller's pipe data need the data that OnPipeEnterReal or FindDistanceClosestToWorldLocation has written.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildablePipeHyperJunction : public AKRBuildablePipeHyperAttachment, public IKRPipeHyperInterface
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	// IKRPipeHyperInterface
	FExits GetPossibleConnectionsToTransitionThrough( AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough ) const override;
	EPipeHyperEnterResult OnPipeEnterReal( AKRCharacterPlayer* charPlayer, UKRPipeConnectionComponentBase* connectionEnteredThrough, FPipeData& out_pipeData,
		const FPipeData& predictedPipeData ) override;
	float GetLengthAlongPipe( AKRCharacterPlayer* charPlayer, const FPipeData& pipeData ) override;
	void GetLocationAndRotationAlongPipe(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, FVector& out_location, FVector& out_direction ) override;
	bool FindDistanceClosestToWorldLocation(
		AKRCharacterPlayer* charPlayer, const FVector& location, const FVector& velocity, FPipeData& out_pipeData, float& out_distance ) const override;
	UKRPipeConnectionComponentBase* GetConnectionToTransitThrough(
		AKRCharacterPlayer* charPlayer, const FPipeData& pipeData, float distance, float& out_exitOffset ) override;

	/** Returns an entry for every connection of the junction: what the players have set, or else the default. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	TArray<FKRPipeHyperJunctionConnectionInfo> GetConnectionInfoList() const;

	/** Returns the entries of the exits that can be reached from a connection, in the order of the paths. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	TArray<FKRPipeHyperJunctionConnectionInfo> GetConnectionInfoListForConnection( UKRPipeConnectionComponentBase* connection ) const;

	/** Returns the last of those exits that is a default route, or else the last of all. Returns null if no path touches the connection. */
	UFUNCTION( BlueprintPure, Category = "Hyper Tube" )
	UKRPipeConnectionComponentBase* GetDefaultOutputConnection( UKRPipeConnectionComponentBase* connectionEnteredThrough ) const;

	/** Stores the entry of one of this junction's connections. Does nothing on a client. */
	UFUNCTION( BlueprintCallable, BlueprintAuthorityOnly, Category = "Hyper Tube" )
	void UpdateConnectionInfo( const FKRPipeHyperJunctionConnectionInfo& connectionInfo );

	/** The class fills these in. They must be the same on every machine. */
	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Hyper Tube" )
	TArray<FKRPipeHyperJunctionPath> JunctionPaths;

	/** Broadcast for an entry that has changed, and on a client for every entry when the list arrives. */
	UPROPERTY( BlueprintAssignable, Category = "Hyper Tube" )
	FOnPipeHyperJunctionConnectionInfoChanged OnConnectionInfoChanged;

protected:
	UFUNCTION()
	void OnRep_ConnectionInfoList();

	/** The entry of a connection that nobody has edited. Its label is a pattern, whose argument is the number of the connection, counted from 1. */
	UPROPERTY( EditDefaultsOnly, Category = "Hyper Tube" )
	FKRPipeHyperJunctionConnectionInfo DefaultConnectionInfo;

	/** The entries that players have edited. None is ever removed. */
	UPROPERTY( EditAnywhere, SaveGame, ReplicatedUsing=OnRep_ConnectionInfoList, Category = "Hyper Tube" )
	TArray<FKRPipeHyperJunctionConnectionInfo> ConnectionInfoList;

private:
	FPipeHyperWay GetWayOf( const FPipeData& pipeData ) const;
	FKRPipeHyperJunctionConnectionInfo GetConnectionInfo( UKRPipeConnectionComponentBase* connection ) const;

	/** Returns the index of the connection's entry in ConnectionInfoList, or INDEX_NONE. */
	int32 FindEditedInfo( const UKRPipeConnectionComponentBase* connection ) const;
};

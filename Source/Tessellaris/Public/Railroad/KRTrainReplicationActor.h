#pragma once

#include "GameFramework/Actor.h"
#include "Railroad/KRRailroadTrackPosition.h"
#include "KRTrainReplicationActor.generated.h"

class AKRRailroadVehicle;
class AKRTrainReplicationActor;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnTrainReplicationActorEvent, AKRTrainReplicationActor* );
DECLARE_MULTICAST_DELEGATE( FOnTrainVehiclesChanged );

/** Where the server's simulation has a train. Clients steer their own simulation towards it. */
USTRUCT()
struct TESSELLARIS_API FTrainReplicatedSimulationData
{
	GENERATED_BODY()

	/** Writes everything but ServerTime. */
	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	/** The client's world time at which the snapshot has arrived. It is 0 on the server, and as long as none has arrived. */
	UPROPERTY( NotReplicated )
	double ServerTime = 0.0;

	/** The vehicle that led the last step. It is the last one of the consist while the train moves backwards. */
	UPROPERTY()
	TObjectPtr<AKRRailroadVehicle> FirstVehicle;

	UPROPERTY()
	FRailroadTrackPosition FirstVehiclePosition;

	/** The velocity of the train. */
	UPROPERTY()
	float Velocity = 0.f;
};

template<> struct TStructOpsTypeTraits<FTrainReplicatedSimulationData> : TStructOpsTypeTraitsBase2<FTrainReplicatedSimulationData>
{
	enum
	{
		WithNetSerializer = true,
	};
};

/**
 * Carries the vehicles of one train, and a snapshot of its movement, to the clients near it.
 *
 * It lives until the train's vehicles change. The subclasses differ only in the cull distance that the replication graph gives them.
 */
UCLASS()
class TESSELLARIS_API AKRTrainReplicationActor : public AActor
{
	GENERATED_BODY()

public:
	AKRTrainReplicationActor();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	const TArray<TObjectPtr<AKRRailroadVehicle>>& GetVehicles() const { return mVehicles; }

	/** Server only. */
	void SetLastServerSimulationState( const FTrainReplicatedSimulationData& state );
	const FTrainReplicatedSimulationData& GetLastServerSimulationState() const { return mLastServerSimulationState; }

	/** Broadcast on clients when the list of vehicles has changed, and when the actor ends play. */
	FOnTrainVehiclesChanged mOnVehiclesChanged;

	/** Broadcast on the server, for the actors of all worlds, when one begins play and when it ends play. */
	static FOnTrainReplicationActorEvent OnAdded;
	static FOnTrainReplicationActorEvent OnRemoved;

	/** The train's vehicles in consist order. The server sets them once, before the actor begins play. */
	UPROPERTY( ReplicatedUsing=OnRep_Vehicles )
	TArray<TObjectPtr<AKRRailroadVehicle>> mVehicles;

private:
	UFUNCTION()
	void OnRep_Vehicles() { mOnVehiclesChanged.Broadcast(); }
	UFUNCTION()
	void OnRep_LastServerSimulationState();

	UPROPERTY( ReplicatedUsing=OnRep_LastServerSimulationState )
	FTrainReplicatedSimulationData mLastServerSimulationState;
};

/** Carries a train of up to 10 vehicles. */
UCLASS()
class TESSELLARIS_API AKRTrainReplicationActorShort : public AKRTrainReplicationActor
{
	GENERATED_BODY()
};

/** Carries a train of 11 to 20 vehicles. */
UCLASS()
class TESSELLARIS_API AKRTrainReplicationActorMedium : public AKRTrainReplicationActor
{
	GENERATED_BODY()
};

/** Carries a train of 21 to 30 vehicles. */
UCLASS()
class TESSELLARIS_API AKRTrainReplicationActorLong : public AKRTrainReplicationActor
{
	GENERATED_BODY()
};

/** Carries a train of more than 30 vehicles. */
UCLASS()
class TESSELLARIS_API AKRTrainReplicationActorVeryLong : public AKRTrainReplicationActor
{
	GENERATED_BODY()
};

#pragma once

#include "GameFramework/Actor.h"
#include "KRTrainReplicationActor.generated.h"

class AKRRailroadVehicle;
class AKRTrainReplicationActor;

DECLARE_MULTICAST_DELEGATE_OneParam( FOnTrainReplicationActorEvent, AKRTrainReplicationActor* );

/** Carries the vehicles of one train to the clients near it. The subclasses differ only in the cull distance that the replication graph gives them. */
// TODO(Railroad): the snapshot of the simulation, and telling a client's train of changed vehicles.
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

	/** Broadcast on the server, for the actors of all worlds, when one begins play and when it ends play. */
	static FOnTrainReplicationActorEvent OnAdded;
	static FOnTrainReplicationActorEvent OnRemoved;

	/** The train's vehicles in consist order. The server sets them once, before the actor begins play. */
	UPROPERTY( Replicated )
	TArray<TObjectPtr<AKRRailroadVehicle>> mVehicles;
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

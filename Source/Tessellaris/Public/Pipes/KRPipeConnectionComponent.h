#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "KRPipeConnectionComponent.generated.h"

class UKRInventoryComponent;
class UKRItemDescriptor;

UENUM( BlueprintType )
enum class EPipeConnectionType : uint8
{
	PCT_ANY, // The end of a pipe.
	PCT_CONSUMER, // An input of a building.
	PCT_PRODUCER, // An output of a building.
	PCT_SNAP_ONLY, // A point that holograms snap to. It is never linked.
	PCT_MAX
};

/** The connector by which a building joins a pipe or a hypertube. The server links connectors in pairs, and the link replicates. */
UCLASS()
class TESSELLARIS_API UKRPipeConnectionComponentBase : public UKRConnectionComponent
{
	GENERATED_BODY()

public:
	UKRPipeConnectionComponentBase();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void OnComponentDestroyed( bool isDestroyingHierarchy ) override;

	/** Links two free connectors, or logs why it cannot. Does nothing on a client. */
	virtual void SetConnection( UKRPipeConnectionComponentBase* toComponent );
	/** Cuts the link on both sides. Does nothing on a client. */
	virtual void ClearConnection();

	UFUNCTION( BlueprintPure, Category = "Connection" )
	bool IsConnected() const { return ::IsValid( mConnectedComponent ); }
	UFUNCTION( BlueprintPure, Category = "Connection" )
	UKRPipeConnectionComponentBase* GetConnection() const { return mConnectedComponent; }

	EPipeConnectionType GetPipeConnectionType() const { return mPipeConnectionType; }
	void SetPipeConnectionType( EPipeConnectionType type ) { mPipeConnectionType = type; }

	UFUNCTION( BlueprintPure, Category = "Connection" )
	float GetConnectorClearance() const { return mConnectorClearance; }
	/** Returns the connector's world location or, with clearance, the point in front of it at which a pipe begins. */
	FVector GetConnectorLocation( bool withClearance = false ) const
	{
		return withClearance ? GetLocationAhead( mConnectorClearance ) : GetComponentLocation();
	}

	/** Returns true if the other connector is of this one's class, which keeps pipes and hypertubes apart. */
	bool CanSnapTo( const UKRPipeConnectionComponentBase* other ) const { return other && other->IsA( GetClass() ); }
	/** Returns true if this is the end of a pipe, and the other connector is of its class, free and no snap point. */
	bool CanConnectTo( const UKRPipeConnectionComponentBase* other ) const;

	// TODO(Pipes): CheckCompatibility, the overlap searches and the client's own pairing of hypertubes.

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	EPipeConnectionType mPipeConnectionType = EPipeConnectionType::PCT_ANY;

	/** How far in front of the connector a pipe begins. */
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	float mConnectorClearance = 0.f;

	UPROPERTY( Replicated, SaveGame )
	TObjectPtr<UKRPipeConnectionComponentBase> mConnectedComponent;

	/** Keeps holograms from snapping to this connector. */
	UPROPERTY()
	bool mDisallowSnappingTo = false;
};

/** A connector that carries fluid. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPipeConnectionComponent : public UKRPipeConnectionComponentBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Returns the linked connector if it carries fluid, else null. */
	UKRPipeConnectionComponent* GetPipeConnection() const { return Cast<UKRPipeConnectionComponent>( GetConnection() ); }

	UKRInventoryComponent* GetInventory() const { return mConnectionInventory; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventory( UKRInventoryComponent* inventory ) { mConnectionInventory = inventory; }

	int32 GetInventoryAccessIndex() const { return mInventoryAccessIndex; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventoryAccessIndex( int32 index ) { mInventoryAccessIndex = index; }

	int32 GetPipeNetworkID() const { return mPipeNetworkID; }
	void SetPipeNetworkID( int32 networkID ) { mPipeNetworkID = networkID; }

	// TODO(Pipes): the fluid type, the integrant, pushing and pulling, and the connectors of machines and hypertubes.

protected:
	/** The inventory of the owning machine that this connector fills or drains. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mConnectionInventory;

	UPROPERTY( SaveGame )
	int32 mInventoryAccessIndex = INDEX_NONE;

	/** The pipe network that the connector belongs to, or -1. */
	UPROPERTY( VisibleAnywhere, Replicated, SaveGame, Category = "Connection" )
	int32 mPipeNetworkID = INDEX_NONE;
};

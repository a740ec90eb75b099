#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "Inventory/InventoryStack.h"
#include "KRPipeConnectionComponent.generated.h"

class AKRHologram;
class IKRFluidIntegrantInterface;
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
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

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

	/** Returns whether a hologram may join this connector to the other. If their fluids differ, the hologram is told why not. */
	virtual bool CheckCompatibility( UKRPipeConnectionComponentBase* other, AKRHologram* hologram ) const { return CanSnapTo( other ); }

	bool IsSnappingDisallowed() const { return mDisallowSnappingTo; }
	void SetDisallowSnappingTo( bool disallow ) { mDisallowSnappingTo = disallow; }

	/**
	 * Returns the free connector or snap point of the component's class that is nearest to the location, or null.
	 * The connectors of the actor, at which the player aims, count even beyond the radius. A snap point at which a real connector lies does not count.
	 */
	static UKRPipeConnectionComponentBase* FindOverlappingConnection(
		const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius );
	/** Like FindOverlappingConnection, but returns null for a null component. */
	static UKRPipeConnectionComponentBase* FindCompatibleOverlappingConnection(
		const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius );

	/**
	 * Returns the linked connector. If there is none, returns the nearest one of this class that is linked to another: a client may not have received the link,
	 * and a tube that is replaced under a traveller has lost its own. Only a client keeps what it has found as the partner. The other side does not change.
	 */
	UKRPipeConnectionComponentBase* UpdateClientCachedConnection();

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

	/** Sets this side of a link only. */
	void SetPartner( UKRPipeConnectionComponentBase* partner );
};

/** A connector that carries fluid. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPipeConnectionComponent : public UKRPipeConnectionComponentBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	/** Also takes a linked machine port out of its network. */
	void ClearConnection() override;
	bool CheckCompatibility( UKRPipeConnectionComponentBase* other, AKRHologram* hologram ) const override;

	/** Returns the linked connector if it carries fluid, else null. */
	UKRPipeConnectionComponent* GetPipeConnection() const { return Cast<UKRPipeConnectionComponent>( GetConnection() ); }

	UKRInventoryComponent* GetInventory() const { return mConnectionInventory; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventory( UKRInventoryComponent* inventory ) { mConnectionInventory = inventory; }

	int32 GetInventoryAccessIndex() const { return mInventoryAccessIndex; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventoryAccessIndex( int32 index ) { mInventoryAccessIndex = index; }

	int32 GetPipeNetworkID() const { return mPipeNetworkID; }
	void SetPipeNetworkID( int32 networkID );

	/** Returns the fluid type of the connector's network, or null. */
	UFUNCTION( BlueprintPure, Category = "Connection" )
	TSubclassOf<UKRItemDescriptor> GetFluidDescriptor() const { return mFluidDescriptor; }
	/** Stores the fluid type and, on the server, tells the integrant. The network calls it. */
	void SetFluidDescriptor( TSubclassOf<UKRItemDescriptor> fluidDescriptor );

	/** Returns the integrant whose box the connector feeds. It is null before the connector begins play, and for a machine's connector without a box. */
	IKRFluidIntegrantInterface* GetFluidIntegrant() const { return mFluidIntegrant; }

	/**
	 * Offers the stack to the network for one step of the factory tick, and returns how many items the caller must remove from its inventory.
	 * The first push into a network without a fluid type only claims the type, and returns 0. An input must never push.
	 */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	int32 Factory_PushPipeOutput( float dt, const FInventoryStack& stack );

	/**
	 * Takes up to maxQuantity items from the network for one step of the factory tick; -1 stands for one item. A null type means any fluid.
	 * Returns true if out_stack was filled, which may be with 0 items. An output must never pull.
	 */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_PullPipeInput( float dt, FInventoryStack& out_stack, TSubclassOf<UKRItemDescriptor> type, int32 maxQuantity = -1 );

	/** Push and pull on the box of this connector's own integrant, whatever the connector's role is. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	int32 Factory_Internal_PushPipeOutput( float dt, const FInventoryStack& stack );
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_Internal_PullPipeInput( float dt, FInventoryStack& out_stack, TSubclassOf<UKRItemDescriptor> type, int32 maxQuantity = -1 );

protected:
	UFUNCTION()
	void OnRep_FluidDescriptor();

	/** The inventory of the owning machine that this connector fills or drains. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mConnectionInventory;

	UPROPERTY( SaveGame )
	int32 mInventoryAccessIndex = INDEX_NONE;

	/** The pipe network that the connector belongs to, or -1. */
	UPROPERTY( VisibleAnywhere, Replicated, SaveGame, Category = "Connection" )
	int32 mPipeNetworkID = INDEX_NONE;

	/** A copy of the network's fluid type. */
	UPROPERTY( ReplicatedUsing=OnRep_FluidDescriptor )
	TSubclassOf<UKRItemDescriptor> mFluidDescriptor;

	/** The owner, or the connector itself if it is a machine port. */
	IKRFluidIntegrantInterface* mFluidIntegrant = nullptr;

private:
	/** Returns the connector that moves fluid for this one: a connector of the given role without a box of its own leaves that to its partner. */
	UKRPipeConnectionComponent* FindTransferConnection( EPipeConnectionType role );

	/** Returns how many whole items the rate allows after dt more seconds, and keeps the remaining time for the next call. */
	int32 AdvanceTransferTime( float dt, int32 itemsPerSecond );

	/** The seconds of pushing or pulling that have not yet been turned into whole items. */
	float mPendingTransferTime = 0.f;

	/** The items per second that a pull may take and a push may give, copied from the factory settings. */
	int32 mFluidToInventoryStackRate = 0;
	int32 mInventoryStackToFluidRate = 0;
};

/** The connector of a hypertube. Its class keeps it from snapping to connectors that carry fluid. */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRPipeConnectionComponentHyper : public UKRPipeConnectionComponentBase
{
	GENERATED_BODY()
};

#pragma once

#include "Buildables/KRConnectionComponent.h"
#include "GameFramework/Actor.h"
#include "Inventory/InventoryStack.h"
#include "KRFactoryConnectionComponent.generated.h"

class AKRBuildable;
class FDebugDisplayInfo;
class UCanvas;
class UKRInventoryComponent;
class UKRItemDescriptor;
struct FOverlapResult;

UENUM( BlueprintType )
enum class EFactoryConnectionDirection : uint8
{
	FCD_INPUT,
	FCD_OUTPUT,
	FCD_ANY, // The direction is not decided yet.
	FCD_SNAP_ONLY, // A point that holograms snap to. It is never linked.
	FCD_MAX
};

UENUM( BlueprintType )
enum class EFactoryConnectionConnector : uint8
{
	FCC_CONVEYOR,
	FCC_PIPE,
	FCC_MAX
};

/**
 * An item port of a building. Ports are linked in pairs, by the server only.
 *
 * Items are pulled: a consumer peeks or grabs at its own input, and the linked output answers from an inventory or asks the building that owns it.
 * An input that has asked in vain does not ask again before the output calls it, unless the building behind the output makes no calls.
 * The Factory_ functions and MaxNumGrab are for the factory tick and take no lock; all others are for the game thread.
 */
UCLASS( ClassGroup = ( Custom ), meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRFactoryConnectionComponent : public UKRConnectionComponent
{
	GENERATED_BODY()

public:
	UKRFactoryConnectionComponent();

	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void OnRegister() override;
	void OnUnregister() override;
	void OnComponentDestroyed( bool isDestroyingHierarchy ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;

	// --- The link ---

	/** Links two free ports, or logs why it cannot. Does not check that one is an input and the other an output: ask CanConnectTo first. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetConnection( UKRFactoryConnectionComponent* toComponent );

	/** Cuts the link on both sides. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void ClearConnection();

	/** Returns the linked port. Always null on a client. */
	UFUNCTION( BlueprintPure, Category = "Connection" )
	UKRFactoryConnectionComponent* GetConnection() const { return mConnectedComponent; }

	/** Returns whether the port is linked. Clients know this too. */
	UFUNCTION( BlueprintPure, Category = "Connection" )
	bool IsConnected() const { return mHasConnectedComponent; }

	/** Returns the building that the port belongs to; null in a hologram, and while the port is not registered. */
	AKRBuildable* GetOuterBuildable() const { return mOuterBuildable; }
	/** Returns the building that owns the linked port, or null. */
	AKRBuildable* GetConnectedBuildable() const;

	// --- Set-up ---

	UFUNCTION( BlueprintPure, Category = "Connection" )
	EFactoryConnectionConnector GetConnector() const { return mConnector; }

	UFUNCTION( BlueprintPure, Category = "Connection" )
	EFactoryConnectionDirection GetDirection() const { return mDirection; }
	void SetDirection( EFactoryConnectionDirection direction ) { mDirection = direction; }

	UFUNCTION( BlueprintPure, Category = "Connection" )
	float GetConnectorClearance() const { return mConnectorClearance; }
	void SetConnectorClearance( float clearance ) { mConnectorClearance = clearance; }

	UFUNCTION( BlueprintPure, Category = "Connection" )
	UKRInventoryComponent* GetInventory() const { return mConnectionInventory; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventory( UKRInventoryComponent* inventory )
	{
		mConnectionInventory = inventory;
		Factory_CallLinkedInput();
	}

	UFUNCTION( BlueprintPure, Category = "Connection" )
	int32 GetInventoryAccessIndex() const { return mInventoryAccessIndex; }
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	void SetInventoryAccessIndex( int32 index )
	{
		mInventoryAccessIndex = index;
		Factory_CallLinkedInput();
	}

	void SetForwardPeekAndGrabToBuildable( bool forward )
	{
		mForwardPeekAndGrabToBuildable = forward;
		Factory_CallLinkedInput();
	}

	// --- Items. A type limits the items to exactly that class; null means any item. ---

	/** Appends the items that the output side of the link could hand out now. Returns true if there are any. Only for inputs and outputs. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_PeekOutput( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type = nullptr ) const;

	/**
	 * Takes one item from the output side of the link. Only for inputs and outputs.
	 * out_OffsetBeyond is how far the item has already travelled past the output. Few buildings write it, so set it to 0 before the call.
	 */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_GrabOutput( FInventoryItem& out_item, float& out_OffsetBeyond, TSubclassOf<UKRItemDescriptor> type = nullptr );

	/** Appends the item that this port would hand out from its inventory. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_Internal_PeekOutputInventory( TArray<FInventoryItem>& out_items, TSubclassOf<UKRItemDescriptor> type ) const;

	/** Takes one item from this port's inventory. */
	UFUNCTION( BlueprintCallable, Category = "Connection" )
	bool Factory_Internal_GrabOutputInventory( FInventoryItem& out_item, TSubclassOf<UKRItemDescriptor> type );

	/** Lets the linked input ask again. An output must be told to do this whenever it may have more to hand out than before. */
	void Factory_CallLinkedInput() const
	{
		if( mConnectedComponent )
		{
			mConnectedComponent->mIsWaitingForCall = false;
		}
	}

	/** Returns how many items the linked building can take in that time; 0 without a link. */
	int32 MaxNumGrab( float dt ) const;

	// --- Placement, in KRFactoryConnectionComponent_Placement.cpp ---

	/** Returns the direction that a port must have for this one to snap to it. */
	EFactoryConnectionDirection GetCompatibleSnapDirection() const;
	/** Returns true for an input and an output in the same blueprint designer. */
	bool CanConnectTo( const UKRFactoryConnectionComponent* other ) const;
	/** Like CanConnectTo, but also true if either port has no direction or is a snap point. */
	bool CanSnapTo( const UKRFactoryConnectionComponent* other ) const;
	/** Returns the port's world location or, with clearance, the point in front of it at which a belt ends. */
	FVector GetConnectorLocation( bool withClearance = false ) const
	{
		return withClearance ? GetLocationAhead( mConnectorClearance ) : GetComponentLocation();
	}

	/**
	 * Returns the nearest free port of the direction, or the nearest snap point if that is closer and not blocked, or null.
	 * The ports of preferredActor count at any distance, as long as the actor itself is within reach. An empty class list allows all buildings.
	 */
	static UKRFactoryConnectionComponent* FindOverlappingConnections( UWorld* world, const FVector& location, const AActor* preferredActor, float radius,
		EFactoryConnectionConnector connector, EFactoryConnectionDirection direction, const TArray<TSubclassOf<AKRBuildable>>& allowedClasses = {} );

	/** Calls FindOverlappingConnections with the connector and the direction that suit the component. */
	static UKRFactoryConnectionComponent* FindCompatibleOverlappingConnections(
		const UKRFactoryConnectionComponent* component, const FVector& location, const AActor* preferredActor, float radius );

	/** Appends the ports of the direction within the radius, linked or not, and the snap points that are not blocked. Returns the length of the list. */
	static int32 FindAllOverlappingConnections( TArray<UKRFactoryConnectionComponent*>& out_connections, UWorld* world, const FVector& location, float radius,
		EFactoryConnectionConnector connector, EFactoryConnectionDirection direction );

	/** Returns a port of the overlapped buildings that already occupies the snap point, or null. */
	static UKRFactoryConnectionComponent* CheckIfSnapOnlyIsBlockedByOtherConnection(
		const UKRFactoryConnectionComponent* snapPoint, const TArray<FOverlapResult>& overlaps );

	/** Sorts ports by the number at the end of their names. Names without a number come first, and equal numbers keep their order. */
	static void SortComponentList( TInlineComponentArray<UKRFactoryConnectionComponent*>& components );

	void DisplayDebug( int32 index, UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) const;

private:
	/** Writes this side of the link, and tells the clients and the factory tick. */
	void SetPartner( UKRFactoryConnectionComponent* partner );
	bool IsInputOrOutput() const { return mDirection == EFactoryConnectionDirection::FCD_INPUT || mDirection == EFactoryConnectionDirection::FCD_OUTPUT; }
	/** Returns the output that this input is linked to, or null. */
	UKRFactoryConnectionComponent* GetLinkedOutput() const;
	/** Returns whether this output has nothing to hand out now, and will call the linked input once it has. */
	bool RequestCall() const;
	/** Returns the slot from which the next item of the type is handed out, or INDEX_NONE. The two texts name the operation in warnings. */
	int32 FindOutputSlot( TSubclassOf<UKRItemDescriptor> type, bool needsItemClass, const TCHAR* operation, const TCHAR* action ) const;

	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	EFactoryConnectionConnector mConnector = EFactoryConnectionConnector::FCC_CONVEYOR;

	UPROPERTY( EditDefaultsOnly, SaveGame, Category = "Connection" )
	EFactoryConnectionDirection mDirection = EFactoryConnectionDirection::FCD_INPUT;

	/** How far in front of the port a belt ends. */
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	float mConnectorClearance = 100.f;

	UPROPERTY( SaveGame )
	TObjectPtr<UKRFactoryConnectionComponent> mConnectedComponent;

	UPROPERTY( Replicated )
	bool mHasConnectedComponent = false;

	/** Whether the linked output has nothing for this input, and will call when that changes. */
	mutable bool mIsWaitingForCall = false;

	/** The inventory from which an output hands out items, unless it forwards to its building. */
	UPROPERTY( SaveGame )
	TObjectPtr<UKRInventoryComponent> mConnectionInventory;

	/** The only slot that the port uses, or -1 for all slots from the last to the first. */
	UPROPERTY( SaveGame )
	int32 mInventoryAccessIndex = INDEX_NONE;

	UPROPERTY( Transient )
	TObjectPtr<AKRBuildable> mOuterBuildable;

	/** Whether an output asks its building for items instead of its inventory. */
	UPROPERTY( EditDefaultsOnly, Category = "Connection" )
	bool mForwardPeekAndGrabToBuildable = false;
};

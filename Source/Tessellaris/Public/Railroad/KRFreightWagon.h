#pragma once

#include "Railroad/KRFreightCargoType.h"
#include "Railroad/KRRailroadVehicle.h"
#include "Resources/KRItemDescriptor.h"
#include "KRFreightWagon.generated.h"

class UKRInteractWidget;
class UKRInventoryComponent;
class UStaticMeshComponent;

/**
 * The wagon that carries cargo. Its cargo type follows what it holds, and decides the slots of its inventory, the container that it shows, and the platforms
 * that can load it.
 *
 * Every machine works out the cargo type by itself. Only the server changes the slots.
 */
UCLASS()
class TESSELLARIS_API AKRFreightWagon : public AKRRailroadVehicle
{
	GENERATED_BODY()

public:
	static const FName VehicleMovementComponentName;
	/** The static mesh component in which content shows the container. */
	static const FName CargoMeshComponentName;

	AKRFreightWagon();

	// AKRRailroadVehicle
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Tick( float deltaTime ) override;
	void OnDerail( const FVector& velocity ) override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;
	UPawnMovementComponent* GetMovementComponent() const override;
	UKRRailroadVehicleMovementComponent* GetRailroadVehicleMovementComponent() const override { return mVehicleMovement; }
	/** Nobody rides in a wagon. */
	bool CanDriverEnter( AKRCharacterPlayer* character ) override { return false; }

	// IKRUseableInterface. A player who uses the wagon opens its inventory.
	bool IsUseable_Implementation() const override { return !IsDocked() && Super::IsUseable_Implementation(); }
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	UFUNCTION( BlueprintPure, Category = "Freight" )
	UKRInventoryComponent* GetFreightInventory() const { return mStorageInventory; }
	UFUNCTION( BlueprintPure, Category = "Freight" )
	EFreightCargoType GetFreightCargoType() const { return mFreightCargoType; }
	/** Returns how much the wagon can hold as a tank. Valid once it has begun play. */
	UFUNCTION( BlueprintPure, Category = "Freight" )
	int32 GetScaledFluidStackSize() const { return mFluidStackSizeMultiplier * mFluidStackSize; }
	/** Returns how full the wagon is, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Freight" )
	float GetInventoryFilledPercentage() const;
	/** Returns whether a platform for this type of cargo can serve the wagon. An empty wagon suits all of them. */
	bool CanDockWithPlatformOfType( EFreightCargoType type ) const;

	/** Prepares an empty wagon for a type of cargo. With FCT_NONE, takes the type from what the wagon holds. */
	void UpdateFreightCargoType( EFreightCargoType type );
	/** Sets the container that the wagon shows until it has cargo. */
	void SetTransitoryCargoType( EFreightCargoType type ) { mTransitoryCargoType = type; }
	/** Takes over the weight of the cargo. Any cargo at all weighs at least a fifth of a full load. */
	void UpdateFreightPayloadMass();

	/** Puts the container on the wagon, or takes it away. */
	void SetCargoMeshVisibility( bool visible );
	/** Shows the container if the wagon has cargo. */
	void MatchCargoMeshToCargo();
	/** Returns the container that suits the cargo, after loading it if need be; null if there is none. */
	UStaticMesh* GetCargoStaticMesh() const;
	/** Throws the players who stand where the container comes down off the wagon, and hurts them. */
	void KillOverlappedCharacters();

protected:
	UFUNCTION()
	void OnItemAddedToFreight( TSubclassOf<UKRItemDescriptor> itemClass, int32 numAdded, UKRInventoryComponent* sourceInventory );
	UFUNCTION()
	void OnItemRemovedFromFreight( TSubclassOf<UKRItemDescriptor> itemClass, int32 numRemoved, UKRInventoryComponent* targetInventory );

	/** The window that shows the inventory. */
	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	TSubclassOf<UKRInteractWidget> mInteractWidgetClass;

	EFreightCargoType mFreightCargoType = EFreightCargoType::FCT_NONE;

	/** The kind of damage that a container does when it comes down on a player. */
	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	TSubclassOf<UKRDamageType> mFreightDropDamageClass;

	/** The container to show while the wagon is empty. */
	EFreightCargoType mTransitoryCargoType = EFreightCargoType::FCT_NONE;

	UPROPERTY( VisibleAnywhere, Category = "Vehicle" )
	TObjectPtr<UKRRailroadVehicleMovementComponent> mVehicleMovement;

	UPROPERTY( SaveGame, VisibleAnywhere, Category = "Freight" )
	TObjectPtr<UKRInventoryComponent> mStorageInventory;

	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	TSoftObjectPtr<UStaticMesh> mContainerMeshStandard;

	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	TSoftObjectPtr<UStaticMesh> mContainerMeshLiquid;

	/** The number of slots for solid cargo. */
	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	int32 mInventorySize = 24;

	/** As a tank, the wagon has one slot, which holds this stack size times mFluidStackSizeMultiplier. */
	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	EStackSize mFluidStackSizeDefault = EStackSize::SS_ONE;

	UPROPERTY( EditDefaultsOnly, Category = "Freight" )
	int32 mFluidStackSizeMultiplier = 0;

	/** The stack size of mFluidStackSizeDefault. */
	int32 mFluidStackSize = 0;

	UPROPERTY( Transient )
	TObjectPtr<UStaticMeshComponent> mCargoMeshComponent;

	/** Where the container of a derailed wagon lies. */
	UPROPERTY( SaveGame, Replicated )
	FTransform mCargoMeshComponentDerailedTransform = FTransform::Identity;

private:
	/** On a client, moves the container of a derailed wagon towards its place on the server. It is solid, and may roll far away from the wagon. */
	void FollowContainerOfServer( float deltaTime );
	/** Gives the inventory this many slots, unless items would be lost. slotSize is the capacity of the first one, or 0 for that of the item. */
	void LayOutInventory( int32 numSlots, int32 slotSize );
};

#pragma once

#include "Hologram/KRConstructDisqualifier.h"
#include "Inventory/InventoryStack.h"
#include "UObject/Interface.h"
#include "KRDismantleInterface.generated.h"

class AActor;
class AKRCharacterPlayer;
class UWorld;

UINTERFACE( BlueprintType )
class TESSELLARIS_API UKRDismantleInterface : public UInterface
{
	GENERATED_BODY()
};

/** Implemented by everything that the build gun can dismantle. */
class TESSELLARIS_API IKRDismantleInterface
{
	GENERATED_BODY()

public:
	/** Returns whether the rules allow that the actor is dismantled now. A track under a train stands, for example, but cannot be dismantled. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	bool CanDismantle() const;

	/** Removes the actor from the world. Server only; ask for the refund first. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void Dismantle();

	/** Appends the actors that are dismantled together with this one. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void GetChildDismantleActors( TArray<AActor*>& out_childDismantleActors ) const;

	/** Appends the actors that must be dismantled before this one. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void GetDismantleDependencies( TArray<AActor*>& out_dismantleDependencies ) const;

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	FText GetDismantleDisplayName( AKRCharacterPlayer* byCharacter ) const;

	/** Appends the reasons why the actor cannot be dismantled, given all the actors that are selected with it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void GetDismantleDisqualifiers( TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const;

	/** Adds the items that dismantling gives back. With noBuildCostEnabled, the build cost is left out. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void GetDismantleRefund( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const;

	/** Returns where a refund that the player cannot carry is dropped, and within which radius. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	FVector GetRefundSpawnLocationAndArea( const FVector& aimHitLocation, float& out_radius ) const;

	/** Called before the actor that replaces this one is built. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void PreUpgrade();

	/** Returns whether the build gun must not sample this actor in dismantle mode. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	bool ShouldBlockDismantleSample() const;

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void StartIsLookedAtForDismantle( AKRCharacterPlayer* byCharacter );

	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void StopIsLookedAtForDismantle( AKRCharacterPlayer* byCharacter );

	/** Returns whether the actor can name the reasons why it cannot be dismantled. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	bool SupportsDismantleDisqualifiers() const;

	/** Hands this actor's state to the actor that replaces it. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Dismantle" )
	void Upgrade( AActor* newActor );
};

/** Drops refunds that a player cannot carry. A refund always lands in one dismantle crate. Server only. */
struct TESSELLARIS_API FDismantleHelpers
{
	/** Drops the refund where the actor, which must implement IKRDismantleInterface, wants it. */
	static void DropRefundOnGround( AActor* dismantleActor, const FVector& aimHitLocation, const TArray<FInventoryStack>& refund );

	/** Drops the refund near a location. The crate is never placed on top of actorToIgnore, which may be null. */
	static void DropRefundOnGroundNoActor( UWorld* world, const FVector& location, AActor* actorToIgnore, const TArray<FInventoryStack>& refund );
};

#pragma once

#include "Engine/TimerHandle.h"
#include "KRRemoteCallObject.h"
#include "Templates/SubclassOf.h"
#include "WindowCalls.generated.h"

class UKRInventoryComponent;
class UKRRecipe;
class UKRWorkBench;

/**
 * The requests that the windows of buildings, crates and vehicles, and the player's inventory window, send to the server.
 *
 * Each acts for the owning player's living character only, on its own inventories and on the actor that it is using. A request that no window
 * would offer is ignored.
 */
UCLASS()
class SAMPLECONTENT_API UWindowCalls : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/**
	 * Opens a building, a crate, a drop pod, a portable miner or a vehicle's trunk, which must be the character's best usable actor on the server, and ends the
	 * previous use. A workbench and a trunk serve one player at a time. The use also ends when the character dies or leaves the game, when he or the vehicle
	 * moves out of reach, and when the actor is removed.
	 */
	UFUNCTION( Server, Reliable )
	void Server_BeginUse( AActor* actor );
	/** Closes the player's window of an actor whose use the server has refused, and tells him the reason. The user is who has the actor, if that is it. */
	UFUNCTION( Client, Reliable )
	void Client_RefuseUse( AActor* actor, const FString& userName );
	UFUNCTION( Server, Reliable )
	void Server_EndUse();
	/** Returns the actor that the player has open, or null. A client learns of it by replication. */
	AActor* GetUsedActor() const { return mUsedActor; }
	/** Returns whether the actor is a crate, a drop pod, a portable miner, a standing building that has a window, or a vehicle that can be used now. */
	static bool HasWindow( const AActor* actor );
	/** Returns who has a workbench or a trunk, which serve one player at a time; null for nobody. */
	static AKRCharacterPlayer* FindOnlyUser( const AActor* actor );
	/** Returns the used actor if the use can continue, or null. Server only. */
	AActor* GetActorInUse() const { return GetUsed<AActor>(); }

	/**
	 * Moves a stack of solid items as far as it fits; unlike stacks change places. With a destinationIdx of -1, the stack is spread over the
	 * slots that take it. Each inventory belongs to the character, as its equipment slots do, or to the used actor.
	 */
	UFUNCTION( Server, Reliable )
	void Server_MoveStack( UKRInventoryComponent* source, int32 sourceIdx, UKRInventoryComponent* destination, int32 destinationIdx );

	/** Gives the used machine one of its available recipes, or none for null. The items in the machine go to the player. */
	UFUNCTION( Server, Reliable )
	void Server_ChooseRecipe( TSubclassOf<UKRRecipe> recipe );
	/** Sets the pending potential of the used machine, with 1 for 100 %, once overclocking is unlocked. */
	UFUNCTION( Server, Reliable )
	void Server_SetClockSpeed( float potential );

	/**
	 * Holds the button of the used workbench until an available recipe has been crafted numCrafts times, or until the ingredients or the room for
	 * the product run out. Replaces the previous order; 0 crafts release the button.
	 */
	UFUNCTION( Server, Reliable )
	void Server_Craft( TSubclassOf<UKRRecipe> recipe, int32 numCrafts );

	UFUNCTION( Server, Reliable )
	void Server_SetSwitchOn( bool isSwitchOn );
	/** Resets the fuses of the circuits that the used building is connected to. */
	UFUNCTION( Server, Reliable )
	void Server_ResetFuse();

	/** Opens the used drop pod and pays its cost, if the player can. */
	UFUNCTION( Server, Reliable )
	void Server_OpenDropPod();

	/** Flushes the used restroom. What was stored in it is gone. */
	UFUNCTION( Server, Reliable )
	void Server_Flush();

private:
	/** Seconds between two updates of a use. */
	static constexpr float UpdateInterval = 0.05f;

	/** Returns the owning player's character if it is alive, or null. */
	AKRCharacterPlayer* GetLivingCharacter() const;
	bool CanBeginUse( const AKRCharacterPlayer& character, const AActor* actor ) const;
	bool CanContinueUse() const;
	/** Returns the used actor if it is of this class and the use can continue, or null. */
	template<class T> T* GetUsed() const { return CanContinueUse() ? Cast<T>( mUsedActor ) : nullptr; }
	bool CanAccess( const UKRInventoryComponent* inventory ) const;

	/** Ends a use that cannot continue, and otherwise advances the crafting. */
	void UpdateUse();
	void ContinueCrafting( UKRWorkBench& bench );
	void EndUse();
	UFUNCTION()
	void OnControllerDestroyed( AActor* controller ) { EndUse(); }

	UPROPERTY( Replicated )
	TObjectPtr<AActor> mUsedActor;

	/** The character that is registered with the used actor. */
	UPROPERTY()
	TObjectPtr<AKRCharacterPlayer> mUser;

	/** From the used actor to the place where the character stood when the use began. */
	FVector mUserOffset = FVector::ZeroVector;
	int32 mNumCraftsLeft = 0;
	FTimerHandle mUpdateTimer;
};

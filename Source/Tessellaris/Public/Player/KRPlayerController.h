#pragma once

#include "Player/KRPlayerControllerBase.h"
#include "KRPlayerController.generated.h"

class AKRCharacterBase;
class AKRLightweightBuildableRepProxy;
class AKRPlayerController;
class UKRConsoleCommandManager;
class UKRMapArea;
class UKRRemoteCallObject;

DECLARE_DYNAMIC_MULTICAST_DELEGATE_TwoParams( FPlayerEnteredAreaDelegate, AKRPlayerControllerBase*, playerController, TSubclassOf<UKRMapArea>, newArea );
DECLARE_DYNAMIC_MULTICAST_DELEGATE_OneParam( FPawnChangedDelegate, APawn*, newPawn );
DECLARE_MULTICAST_DELEGATE_ThreeParams( FOnControlledPawnChanged, AKRPlayerController*, APawn* /*oldPawn*/, APawn* /*newPawn*/ );

/** The controller of one player. It owns the remote call objects through which the player's requests reach the server. */
UCLASS()
class TESSELLARIS_API AKRPlayerController : public AKRPlayerControllerBase
{
	GENERATED_BODY()

public:
	/** Returns the controller's remote call object of the class, creating it if there is none. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* RegisterRemoteCallObjectClass( TSubclassOf<UKRRemoteCallObject> inClass );

	/** Returns the first remote call object of the class or a subclass, or null. A client has them only once they have replicated. */
	UFUNCTION( BlueprintCallable, Category = "Remote Call Object" )
	UKRRemoteCallObject* GetRemoteCallObjectOfClass( TSubclassOf<UKRRemoteCallObject> inClass ) const;
	template<class T> T* GetRemoteCallObjectOfClass() const { return static_cast<T*>( GetRemoteCallObjectOfClass( T::StaticClass() ) ); }

	/** Returns the character that the player controls, or null. */
	UFUNCTION( BlueprintPure, Category = "Character" )
	AKRCharacterBase* GetControlledCharacter() const;

	/** Restarts the player with a new pawn. A first request from a player without a pawn only sets mIsRespawning. */
	UFUNCTION( Server, Reliable, BlueprintCallable, Category = "Respawn" )
	void Server_Respawn();

	UFUNCTION( BlueprintPure, Category = "Respawn" )
	bool IsRespawning() const { return mIsRespawning; }

	/** Returns the actor that sends the lightweight buildings to this player. A player at the server's own machine has none. */
	AKRLightweightBuildableRepProxy* GetLightweightBuildableRepProxy() const { return mLightweightBuildableRepProxy; }

	/** Returns null before the controller's components are initialised, and after it has been destroyed. */
	UKRConsoleCommandManager* GetConsoleCommandManager() const { return mConsoleCommandManager; }

	/** Offers the line to the controller's own commands, and then to those of its console command manager. */
	bool ProcessConsoleExec( const TCHAR* command, FOutputDevice& ar, UObject* executor ) override;

	void PostInitializeComponents() override;
	void BeginPlay() override;
	void Destroyed() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void SetPawn( APawn* newPawn ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Broadcast when the player's pawn enters another map area. */
	// TODO(Player): the periodic check of the map area that broadcasts it.
	UPROPERTY( BlueprintAssignable, Category = "Map Area" )
	FPlayerEnteredAreaDelegate MapAreaEntered;

	/** Broadcast on a local controller when its pawn has been set, also to null. */
	UPROPERTY( BlueprintAssignable, Category = "Character" )
	FPawnChangedDelegate PawnChanged;

	/** Broadcast for the controllers of all worlds, just before the pawn is set. */
	static FOnControlledPawnChanged StaticOnControlledPawnChanged;

private:
	UPROPERTY( Transient )
	TObjectPtr<UKRConsoleCommandManager> mConsoleCommandManager;

	UPROPERTY( Replicated )
	TArray<TObjectPtr<UKRRemoteCallObject>> mRemoteCallObjects;

	UPROPERTY( Replicated )
	TObjectPtr<AKRLightweightBuildableRepProxy> mLightweightBuildableRepProxy;

	UPROPERTY( Replicated )
	bool mIsRespawning = false; // True from the respawn request until the player has a pawn.
};

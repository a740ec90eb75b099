#pragma once

#include "GameFramework/PlayerController.h"
#include "KRPlayerControllerBase.generated.h"

class AKRAdminInterface;
struct FPlayerPresenceState;
class AKRCharacterBase;
class AKRPlayerState;
class IKRSaveManagerInterface;
class UKRCheatManager;

DECLARE_DYNAMIC_MULTICAST_DELEGATE( FOnInputChanged );

/** The base class of the player controllers of the game and of its menus: what a controller needs regardless of gameplay. */
UCLASS( config = Game )
class TESSELLARIS_API AKRPlayerControllerBase : public APlayerController
{
	GENERATED_BODY()

public:
	AKRPlayerControllerBase();

	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
	void ClientRestart_Implementation( APawn* newPawn ) override;
	void Destroyed() override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/** Called by the controlled character when it dies, on the server and on the owning client. */
	virtual void OnControlledCharacterDied( AKRCharacterBase* character ) { EnablePlayerInput( false ); }
	/** Called on the owning client when the controlled character has been revived. */
	virtual void OnControlledCharacterRevived( AKRCharacterBase* character ) { EnablePlayerInput( true ); }

	/** Adds or withdraws one request to ignore the move input. Does nothing if that is no change, or without a player input. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void EnablePlayerInput( bool enable );
	/** Releases the left and the right mouse button. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void FlushMouseKeys();
	void SetIsUsingGamepad( bool isUsingGamepad ) { mIsUsingGamepad = isUsingGamepad; }
	UFUNCTION( BlueprintPure, Category = "Input" )
	bool GetIsUsingGamepad() const { return mIsUsingGamepad; }

	/** Returns what the player's friends are told he is doing. */
	UFUNCTION( BlueprintNativeEvent, Category = "Presence" )
	FString GetPresenceString();
	/** Fills in the detailed presence, and returns whether the controller has one. A controller outside the game has none. */
	virtual bool GetPresenceState( FPlayerPresenceState& out_state ) const { return false; }

	// --- Administrator rights ---

	/** Spawns the admin interface and marks the player as an administrator. Logs an error and grants nothing without an admin interface class. Server only. */
	void OnAdminRightsGranted();
	/** Takes the administrator's flag, admin interface and cheat manager away. */
	void OnAdminRightsRevoked();

	/** Returns null unless the player is an administrator. */
	UFUNCTION( BlueprintPure, Category = "Admin" )
	AKRAdminInterface* GetAdminInterface() const { return mAdminInterface; }

	/** Runs a console command on the server, and shows its output here. Does nothing unless the player is an administrator. */
	UFUNCTION( Exec )
	void Admin( const FString& command );
	UFUNCTION( Server, Reliable )
	void Server_Admin( const FString& command );

	/** Creates the cheat manager where cheats are allowed, and replicates it to the owning client. */
	void AddCheats( bool force = false ) override;
	UKRCheatManager* GetReplicatedCheatManager() const { return mReplicatedCheatManager; }

	// --- Mouse and keys. Without a player input, which only a local controller has, the getters return the defaults and the setter does nothing ---

	/** Sets the sensitivity of both axes, and saves it to the configuration. */
	UFUNCTION( BlueprintCallable, Category = "Input" )
	void SetMouseSensitivity( float newSense );
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetMouseSensitivity() const { return GetMouseSensitivityX(); }
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetMouseSensitivityX() const;
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetMouseSensitivityY() const;
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetDefaultMouseSensitivity() const { return GetDefaultMouseSensitivityX(); }
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetDefaultMouseSensitivityX() const;
	UFUNCTION( BlueprintPure, Category = "Input" )
	float GetDefaultMouseSensitivityY() const;

	/** Returns the short names of the keys that are bound to an input action. The current bindings are returned whatever getGamepadKey says. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	FText GetKeyNameForAction( FName inAction, bool getGamepadKey );
	/** Returns the short name of the key with which the player uses objects. */
	UFUNCTION( BlueprintPure, Category = "Input" )
	FText GetKeyNameForUseAction();

	/** Broadcast when the player has changed his input device. */
	UPROPERTY( BlueprintAssignable, Category = "Input" )
	FOnInputChanged OnInputChanged;

	// --- Bandwidth, in bytes per second ---

	UFUNCTION( Server, Reliable, WithValidation )
	void Server_UpdateCappedBandwidth( int32 cap );
	/** Stores the cap, and applies it only if it is below the configured internet speed. */
	UFUNCTION( Client, Reliable )
	void Client_UpdateCappedBandwidth( int32 cap );

	// --- Saves ---

	/** Returns the manager of the session's saves; null on a client. */
	IKRSaveManagerInterface* GetMostRelevantSaveManager() const;
	/** Returns the manager of this machine's saves, or null. */
	IKRSaveManagerInterface* GetLocalSaveManager() const;

private:
	/** Returns the player state if the player is an administrator, and otherwise null. */
	const AKRPlayerState* GetAdminPlayerState() const;
	const UPlayerInput* GetDefaultPlayerInput() const;
	void DestroyAdminInterface();
	UFUNCTION()
	void OnMouseSensitivityUpdated( FString setting );

	UFUNCTION()
	void OnRep_ReplicatedCheatManager() {}

	UPROPERTY( Replicated )
	TObjectPtr<AKRAdminInterface> mAdminInterface;

	UPROPERTY( ReplicatedUsing=OnRep_ReplicatedCheatManager )
	TObjectPtr<UKRCheatManager> mReplicatedCheatManager;

	bool mIsPlayerInputEnabled = true;
	bool mIsUsingGamepad = false;
};

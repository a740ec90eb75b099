/*
 * Grants and revokes administrator rights, runs administrators' commands on the server, and
 * applies mouse sensitivity and bandwidth caps. A command passes from Admin on the client to
 * Server_Admin, which checks the rights again, saves if the command would quit, and sends the
 * output back as a message. Granting spawns an interface actor, marks the player state and may add
 * cheats, and revoking undoes all three. A new mouse sensitivity goes from the option to the
 * player input, then to the config and the input mappings.
 */
#include "Player/KRPlayerControllerBase.h"

#include "Audio/KRMusicManager.h"
#include "Debug/KRCheatManager.h"
#include "Engine/Player.h"
#include "Engine/World.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/InputSettings.h"
#include "GameFramework/PlayerInput.h"
#include "Input/KRInputLibrary.h"
#include "Input/KRInputSubsystem.h"
#include "Input/KRPlayerInput.h"
#include "KRGameInstance.h"
#include "KRLogCategories.h"
#include "KRSubsystemClasses.h"
#include "Misc/Parse.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRLocalPlayer.h"
#include "Player/KRPlayerPresenceState.h"
#include "Player/KRPlayerState.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Server/CommandErrors.h"
#include "Server/KRAdminInterface.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Settings/KRGameUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerControllerBase )

// The engine creates its cheat manager from this class, and the cast in AddCheats needs it to be a
// UKRCheatManager.
AKRPlayerControllerBase::AKRPlayerControllerBase() { CheatClass = UKRCheatManager::StaticClass(); }

void AKRPlayerControllerBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Only the player's own client receives the interface and the cheat manager. Other clients
	// have no use for them.
	DOREPLIFETIME_CONDITION( AKRPlayerControllerBase, mAdminInterface, COND_OwnerOnly );
	DOREPLIFETIME_CONDITION( AKRPlayerControllerBase, mReplicatedCheatManager, COND_OwnerOnly );
}

void AKRPlayerControllerBase::BeginPlay()
{
	Super::BeginPlay();
	if( UKRMusicManager* const Music = UKRMusicManager::Get( this ) )
	{
		Music->OnPlayerControllerBeginPlay( this );
	}
	if( UKRLocalPlayer* const LocalPlayer = Cast<UKRLocalPlayer>( GetLocalPlayer() ) )
	{
		LocalPlayer->UpdatePresence();
	}
	// Only a local controller has a PlayerInput, so the server's copies of remote players do not
	// subscribe.
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings(); Settings && PlayerInput )
	{
		FOptionUpdated Listener;
		Listener.BindDynamic( this, &AKRPlayerControllerBase::OnMouseSensitivityUpdated );
		Settings->SubscribeToDynamicOptionUpdate( TEXT( "KR.MouseSensitivity" ), Listener );
	}
}

void AKRPlayerControllerBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		Settings->UnsubscribeToAllDynamicOptionUpdate( this );
	}
}

void AKRPlayerControllerBase::ClientRestart_Implementation( APawn* newPawn )
{
	Super::ClientRestart_Implementation( newPawn );
	// A new body starts with its input enabled, even if it was disabled for the last one. If it is
	// enabled already, the call does nothing.
	EnablePlayerInput( true );
}

FString AKRPlayerControllerBase::GetPresenceString_Implementation()
{
	FVector Location;
	FRotator Rotation;
	// Only the location is used below. The rotation is there because the engine's function fills
	// both.
	GetActorEyesViewPoint( Location, Rotation );
	return KRPlayerPresence::IsNearBase( GetWorld(), Location ) ? TEXT( "Building a base" ) : TEXT( "Exploring" );
}

void AKRPlayerControllerBase::Destroyed()
{
	// The interface is a separate actor and would outlive its owner.
	DestroyAdminInterface();
	Super::Destroyed();
}

// ---------------------------------------------------------------------------------------------------------------------
// Administrator rights

void AKRPlayerControllerBase::OnAdminRightsGranted()
{
	// Rights are granted on the server alone. The client gets the interface by replication.
	if( !HasAuthority() )
	{
		return;
	}
	const TSubclassOf<AKRAdminInterface> InterfaceClass = UKRSubsystemClasses::Get().mAdminInterfaceClass.LoadSynchronous();
	// A second grant keeps the interface that is there instead of spawning another.
	if( InterfaceClass && !IsValid( mAdminInterface ) )
	{
		FActorSpawnParameters Parameters;
		// Ownership ties the actor to this player's connection, without which the client could not
		// call server functions on it.
		Parameters.Owner = this;
		// The actor spawns at the world's origin, where something in the way must not stop it.
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		mAdminInterface = GetWorld()->SpawnActor<AKRAdminInterface>( InterfaceClass, FTransform::Identity, Parameters );
	}
	// Tested before the player state is marked, so that nobody counts as an administrator without
	// an interface.
	if( !IsValid( mAdminInterface ) )
	{
		UE_LOG( LogGame, Error, TEXT( "%s gets no administrator rights: mAdminInterfaceClass names no admin interface that can be spawned" ), *GetName() );
		return;
	}

	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		State->SetIsServerAdmin( true );
	}
	// A game mode that forbids cheats still leaves the player the other administrator rights.
	if( AGameModeBase* const GameMode = GetWorld()->GetAuthGameMode(); GameMode && GameMode->AllowCheats( this ) )
	{
		AddCheats( false );
	}
}

// Each step tests for itself whether there is something to take back, so this also works after a
// grant that failed halfway. A client changes neither the player state nor the interface actor,
// and only lets go of its own pointers.
void AKRPlayerControllerBase::OnAdminRightsRevoked()
{
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>(); State && HasAuthority() )
	{
		State->SetIsServerAdmin( false );
	}
	DestroyAdminInterface();

	if( mReplicatedCheatManager )
	{
		// The client could go on calling a sub-object that it knows.
		RemoveReplicatedSubObject( mReplicatedCheatManager );
		// Makes IsValid false at once for whoever still holds the object, rather than at the next
		// garbage collection.
		mReplicatedCheatManager->MarkAsGarbage();
	}
	mReplicatedCheatManager = nullptr;
	// Points to the same object as mReplicatedCheatManager. If it stayed set, code that takes a
	// cheat manager as permission would go on allowing cheats.
	CheatManager = nullptr;
}

void AKRPlayerControllerBase::DestroyAdminInterface()
{
	// Only the server destroys the actor, and the destruction reaches the client by replication.
	// The pointer is cleared on both sides.
	if( IsValid( mAdminInterface ) && HasAuthority() )
	{
		mAdminInterface->Destroy();
	}
	mAdminInterface = nullptr;
}

void AKRPlayerControllerBase::AddCheats( bool force )
{
	Super::AddCheats( force );
	// The engine creates no manager when cheats are not allowed, and then there is nothing to
	// replicate.
	if( !IsValid( CheatManager ) )
	{
		return;
	}
	// Null if CheatClass was changed to some other kind of cheat manager. That one works where it
	// was made but is not replicated.
	mReplicatedCheatManager = Cast<UKRCheatManager>( CheatManager );
	if( mReplicatedCheatManager )
	{
		AddReplicatedSubObject( mReplicatedCheatManager );
	}
}

// Returns the player state only while it is marked as an administrator's, so one null check covers
// a missing state and missing rights.
const AKRPlayerState* AKRPlayerControllerBase::GetAdminPlayerState() const
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	return State && State->IsServerAdmin() ? State : nullptr;
}

void AKRPlayerControllerBase::Admin( const FString& command )
{
	// This check spares a trip to the server and tells the player why nothing happens. The
	// decision is made in Server_Admin_Implementation.
	if( GetAdminPlayerState() )
	{
		Server_Admin( command );
	}
	else
	{
		ClientMessage( TEXT( "Only an administrator can do that. The operator of the server makes somebody one with 'admin NAME'." ) );
	}
}

/** Lets a server save its world before a command ends it. Returns false if the administrator has to be told first that the save has failed. */
static bool SaveBeforeQuitting( const UWorld* world, const FString& command )
{
	// FParse::Command moves the pointer past a word it matches, so it gets a copy. It matches
	// whole words in any case: "QUIT" counts, "quitter" does not.
	const TCHAR* Rest = *command;
	const UKRGameInstance* const GameInstance = world->GetGameInstance<UKRGameInstance>();
	IKRDedicatedServerInterface* const Server = GameInstance ? GameInstance->GetDedicatedServerInterface() : nullptr;
	const bool Quits = FParse::Command( &Rest, TEXT( "quit" ) ) || FParse::Command( &Rest, TEXT( "exit" ) );
	// Any other command passes without a save, and so does "quit" where there is no dedicated
	// server interface. Only "quit" or "exit" on such a server depends on the result of the save.
	return !Quits || !Server || Server->SaveBeforeQuitting();
}

void AKRPlayerControllerBase::Server_Admin_Implementation( const FString& command )
{
	const AKRPlayerState* const State = GetAdminPlayerState();
	// The rights may have been revoked while the call was on its way.
	if( !State || !Player )
	{
		return;
	}
	// The command may end this player's session, so nothing is read from the player state afterwards.
	const FString Name = State->GetPlayerName();
	const FString Id = State->GetUniqueId().ToString();
	// Logged before the command runs, so that one which ends the server still leaves a line.
	UE_LOG( LogGame, Display, TEXT( "Admin: %s (%s): %s" ), *Name, *Id, *command );

	FString Output;
	UKRSaveSession* const SaveSession = UKRSaveSession::Get( GetWorld() );
	if( SaveSession )
	{
		// Set only for the length of the command and cleared below, so that the session does not
		// hold on to a controller that may go away.
		SaveSession->SetAdministrator( this );
	}
	{
		// The braces set the lifetime of Errors: it covers both the save and the command, and ends
		// before the output is sent.
		const FCommandErrors Errors( *this );
		if( SaveBeforeQuitting( GetWorld(), command ) )
		{
			// With false the engine returns the output without logging it. It is logged below with
			// the name of the player.
			Output = Player->ConsoleCommand( command, false ).TrimEnd();
		}
	}
	if( SaveSession )
	{
		SaveSession->SetAdministrator( nullptr );
	}
	if( !Output.IsEmpty() )
	{
		UE_LOG( LogGame, Display, TEXT( "Admin: %s (%s) [%s]: %s" ), *Name, *Id, *command, *Output );
		ClientMessage( FString::Printf( TEXT( "Server: %s" ), *Output ) );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Mouse and keys

void AKRPlayerControllerBase::EnablePlayerInput( bool enable )
{
	// The engine counts calls of SetIgnoreMoveInput. Two calls to disable and one to enable would
	// leave the count at 1 and the player stuck, so only a real change is passed on.
	if( PlayerInput && enable != mIsPlayerInputEnabled )
	{
		mIsPlayerInputEnabled = enable;
		SetIgnoreMoveInput( !enable );
	}
}

void AKRPlayerControllerBase::FlushMouseKeys()
{
	if( UKRPlayerInput* const Input = UKRPlayerInput::Get( this ) )
	{
		Input->FlushMouseKeys();
	}
}

void AKRPlayerControllerBase::OnMouseSensitivityUpdated( FString setting )
{
	SetMouseSensitivity( UKRGameUserSettings::GetKRGameUserSettings()->GetFloatOptionValue( setting ) );
}

void AKRPlayerControllerBase::SetMouseSensitivity( float newSense )
{
	if( !PlayerInput )
	{
		return;
	}
	// Both axes get the same value.
	PlayerInput->SetMouseSensitivity( newSense, newSense );

	UInputSettings* const Settings = UInputSettings::GetInputSettings();
	// The sensitivity is part of AxisConfig. Without this copy the input settings would save their
	// old values.
	Settings->AxisConfig = PlayerInput->AxisConfig;
	Settings->SaveConfig();
	PlayerInput->SaveConfig( CPF_Config, *GInputIni );

	if( UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystem( this ) )
	{
		// Enhanced Input works with mappings it has already built, so they are built again to take
		// up the new sensitivity.
		Subsystem->RequestRebuildControlMappings( FModifyContextOptions(), EInputMappingRebuildType::RebuildWithFlush );
	}
}

const UPlayerInput* AKRPlayerControllerBase::GetDefaultPlayerInput() const
{
	// Asks the defaults of the class in use, which may differ from those of the engine's base
	// class. The base class serves where there is no PlayerInput.
	return PlayerInput ? GetDefault<UPlayerInput>( PlayerInput->GetClass() ) : GetDefault<UPlayerInput>();
}

float AKRPlayerControllerBase::GetMouseSensitivityX() const { return PlayerInput ? PlayerInput->GetMouseSensitivityX() : GetDefaultMouseSensitivityX(); }

float AKRPlayerControllerBase::GetMouseSensitivityY() const { return PlayerInput ? PlayerInput->GetMouseSensitivityY() : GetDefaultMouseSensitivityY(); }

float AKRPlayerControllerBase::GetDefaultMouseSensitivityX() const { return GetDefaultPlayerInput()->GetMouseSensitivityX(); }

float AKRPlayerControllerBase::GetDefaultMouseSensitivityY() const { return GetDefaultPlayerInput()->GetMouseSensitivityY(); }

FText AKRPlayerControllerBase::GetKeyNameForAction( FName inAction, bool getGamepadKey )
{
	return UKRInputLibrary::GetInputActionNameAsText( this, inAction, true );
}

FText AKRPlayerControllerBase::GetKeyNameForUseAction() { return GetKeyNameForAction( TEXT( "PlayerActions_Use" ), false ); }

// ---------------------------------------------------------------------------------------------------------------------
// Bandwidth

bool AKRPlayerControllerBase::Server_UpdateCappedBandwidth_Validate( int32 cap ) { return true; }

void AKRPlayerControllerBase::Server_UpdateCappedBandwidth_Implementation( int32 cap )
{
	ClientCap = cap;
	SetNetSpeed( cap );
}

void AKRPlayerControllerBase::Client_UpdateCappedBandwidth_Implementation( int32 cap )
{
	ClientCap = cap;
	// The cap only ever lowers the speed. With 100000 configured, a cap of 60000 is applied and
	// one of 200000 is merely remembered.
	if( Player && GetDefault<UPlayer>()->ConfiguredInternetSpeed > cap )
	{
		SetNetSpeed( cap );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Saves

IKRSaveManagerInterface* AKRPlayerControllerBase::GetMostRelevantSaveManager() const { return HasAuthority() ? GetLocalSaveManager() : nullptr; }

// Answers on a client too, with that machine's own save system, where GetMostRelevantSaveManager
// returns null.
IKRSaveManagerInterface* AKRPlayerControllerBase::GetLocalSaveManager() const { return UKRSaveSystem::Get( GetWorld() ); }

/*
 * Keeps one music object for a game instance and turns the state of the game into events and sound
 * engine calls. CreateMusicManager builds the object and runs Init, and OnMapLoaded runs Init
 * again for later maps. Init registers the manager with Wwise and starts the repeating timer
 * behind Update, which measures whether the local player is near a base. Attacker counts and map
 * areas are pushed in from outside. The setters remember the last state, so that the music reacts
 * to changes and not to repeated reports. PostEvent, SetRTPCValue and SetSwitch address the same
 * game object ID that Init registers.
 */
#include "Audio/KRMusicManager.h"

#include "AkAudioEvent.h"
#include "AkRtpc.h"
#include "AkSwitchValue.h"
#include "Containers/StringConv.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameInstance.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Rendering/KRProximitySubsystem.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMusicManager )

// The game instance is the outer, but an outer does not keep its inner objects alive, and the map
// delegate holds the manager weakly. The caller must therefore store the result where the garbage
// collector sees it.
UKRMusicManager* UKRMusicManager::CreateMusicManager( UKRGameInstance* GameInstance )
{
	check( GameInstance );

	// The class name comes from the class default object, since no instance exists yet.
	const FSoftClassPath& ClassName = GetDefault<UKRMusicManager>()->mMusicManagerClassName;
	UClass* Class = ClassName.TryLoadClass<UKRMusicManager>();
	// TryLoadClass also gives null for a class that is not derived from UKRMusicManager, so the
	// fallback covers a wrong type as well as a missing asset.
	if( !Class )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to load music manager class %s, defaulting to KRMusicManager" ), *ClassName.ToString() );
		Class = UKRMusicManager::StaticClass();
	}
	UKRMusicManager* const Manager = NewObject<UKRMusicManager>( GameInstance, Class, TEXT( "MusicManager" ) );
	// The first Init is called by hand because the delegate is bound afterwards and reports later
	// map loads only. The world may still be null here, in which case Init does no more than the
	// registration.
	Manager->Init( GameInstance->GetWorld() );
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( Manager, &UKRMusicManager::OnMapLoaded );
	return Manager;
}

UKRMusicManager* UKRMusicManager::Get( const UObject* worldContext ) { return worldContext ? Get( worldContext->GetWorld() ) : nullptr; }

// Returns null for an invalid world, and for a world whose game instance is missing or of another
// class, so callers have to check the result.
UKRMusicManager* UKRMusicManager::Get( const UWorld* world )
{
	const UKRGameInstance* const GameInstance = IsValid( world ) ? Cast<UKRGameInstance>( world->GetGameInstance() ) : nullptr;
	return GameInstance ? GameInstance->GetMusicManager() : nullptr;
}

void UKRMusicManager::BeginDestroy()
{
	IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	// The class default object never goes through CreateMusicManager, so it has no registration to
	// take back.
	if( SoundEngine && !HasAnyFlags( RF_ClassDefaultObject ) )
	{
		SoundEngine->UnregisterGameObj( GetAkGameObjectID() );
	}
	Super::BeginDestroy();
}

void UKRMusicManager::OnMapLoaded( UWorld* world )
{
	// The event tells of the worlds of all game instances.
	if( !world || world->GetGameInstance() == GetOuter() )
	{
		Init( world );
	}
}

void UKRMusicManager::Init( UWorld* world )
{
	// Registration comes before the check of the world, so that sounds can be posted even while
	// there is no world. TCHAR_TO_ANSI makes a temporary string that lives until the end of the
	// call.
	if( IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get() )
	{
		SoundEngine->RegisterGameObj( GetAkGameObjectID(), TCHAR_TO_ANSI( *GetName() ) );
	}
	if( !world )
	{
		return;
	}
	// Editor worlds get no timer. SetTimer replaces a timer that still runs under the same handle,
	// so repeated calls of Init do not stack up updates.
	if( world->IsGameWorld() )
	{
		// The timer of the last world has ended with that world.
		world->GetTimerManager().SetTimer( mUpdateTimerHandle, this, &UKRMusicManager::Update, mUpdateInterval, true );
	}
	NotifyInit( world, world->GetWorldSettings() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The player's situation

void UKRMusicManager::Update()
{
	UWorld* const World = GetWorld();
	// The game mode exists on the server alone. On a client the pointer is null, and the update
	// goes on without the main menu check.
	const AKRGameMode* const GameMode = IsValid( World ) ? World->GetAuthGameMode<AKRGameMode>() : nullptr;
	if( !IsValid( World ) || ( GameMode && GameMode->IsMainMenuGameMode() ) )
	{
		return;
	}

	for( auto It = World->GetPlayerControllerIterator(); It; ++It )
	{
		const APlayerController* const Controller = It->Get();
		// A server also holds the controllers of remote players, whose surroundings must not steer
		// the music played here.
		if( IsValid( Controller ) && Controller->IsLocalController() )
		{
			FVector Location;
			FRotator Rotation;
			Controller->GetActorEyesViewPoint( Location, Rotation );
			// The first call spawns the proximity subsystem, which a world without a local player need not have.
			const AKRProximitySubsystem* const Proximity = AKRProximitySubsystem::GetProximitySubsystem( World );
			const AKRBuildableSubsystem* const Buildables = AKRBuildableSubsystem::Get( World );
			// If either subsystem is missing, the player counts as away from any base.
			SetIsPlayerNearBase(
				Proximity && Buildables && Proximity->IsNearBase( Location, mFactoryCloseDistance, Buildables->GetNumFactoriesNeededForCloseCheck() ) );
		}
	}
}

void UKRMusicManager::SetIsPlayerNearBase( bool isNear )
{
	// Update reports on every timer tick. This comparison turns the reports into one event per
	// change.
	if( isNear != mIsPlayerNearBase )
	{
		mIsPlayerNearBase = isNear;
		OnPlayerNearBaseChanged( isNear );
	}
}

// Combat begins with the first attacker and ends with the last. With the counts 0, 3, 5, 0, the
// step to 3 raises the event with true, the step to 5 is merely stored, and the step to 0 raises
// it with false.
void UKRMusicManager::UpdateIncomingAttackers( int32 numAttackers )
{
	if( numAttackers == mLastIncomingAttackers )
	{
		return;
	}
	// Must be read before the next line overwrites the old count.
	const bool WasAttacked = mLastIncomingAttackers != 0;
	mLastIncomingAttackers = numAttackers;
	if( numAttackers == 0 || ( numAttackers > 0 && !WasAttacked ) )
	{
		mIsInCombat = numAttackers > 0;
		OnCombatStatusChanged( mIsInCombat );
	}
}

void UKRMusicManager::OnPlayerControllerBeginPlay( APlayerController* playerController )
{
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( playerController );
	if( Controller && Controller->IsLocalController() )
	{
		// AddUniqueDynamic keeps a second call for the same controller from binding the handler
		// twice, which would handle each area change twice.
		Controller->MapAreaEntered.AddUniqueDynamic( this, &UKRMusicManager::OnPlayerEnteredArea );
	}
}

void UKRMusicManager::OnPlayerEnteredArea_Implementation( AKRPlayerControllerBase* playerController, TSubclassOf<UKRMapArea> newArea )
{
	const AKRPlayerController* const Controller = Cast<AKRPlayerController>( playerController );
	// The flag describes the latest area change and is overwritten by the next one. A controller
	// of another class counts as a first visit.
	mHasPlayerAlreadyVisitedArea = IsValid( Controller ) && Controller->HasCurrentAreaBeenPreviouslyVisited();
}

// ---------------------------------------------------------------------------------------------------------------------
// The sound engine

void UKRMusicManager::PostEvent( UAkAudioEvent* event, int32 callbackMask, const FOnAkPostEventCallback& postEventCallback )
{
	if( event )
	{
		event->PostOnGameObjectID( GetAkGameObjectID(), postEventCallback, callbackMask );
	}
	else
	{
		UE_LOG( LogGame, Warning, TEXT( "UKRMusicManager::PostEvent called without a valid event." ) );
	}
}

void UKRMusicManager::SetRTPCValue( const UAkRtpc* rtpcValue, float value, int32 interpolationTimeMs, const FString& rtpc )
{
	IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	// The asset wins over the name when both are given, as its short ID needs no string
	// conversion. The name is used when there is no asset.
	if( SoundEngine && rtpcValue )
	{
		SoundEngine->SetRTPCValue( rtpcValue->GetShortID(), value, GetAkGameObjectID(), interpolationTimeMs, AkCurveInterpolation_Linear, false );
	}
	else if( SoundEngine )
	{
		SoundEngine->SetRTPCValue( TCHAR_TO_ANSI( *rtpc ), value, GetAkGameObjectID(), interpolationTimeMs, AkCurveInterpolation_Linear, false );
	}
}

void UKRMusicManager::SetSwitch( const UAkSwitchValue* switchValue, const FString& switchGroup, const FString& switchState )
{
	IWwiseSoundEngineAPI* const SoundEngine = IWwiseSoundEngineAPI::Get();
	// Same order as in SetRTPCValue: the asset supplies both the group and the state, and the two
	// strings matter only without it.
	if( SoundEngine && switchValue )
	{
		SoundEngine->SetSwitch( switchValue->GetGroupID(), switchValue->GetShortID(), GetAkGameObjectID() );
	}
	else if( SoundEngine )
	{
		SoundEngine->SetSwitch( TCHAR_TO_ANSI( *switchGroup ), TCHAR_TO_ANSI( *switchState ), GetAkGameObjectID() );
	}
}

/*
 * Runs the HUB and the smaller buildings that stand in it. The server spawns the locker, the
 * restroom and the event buildings at marker components, and makes itself the parent of these and
 * the other children. Visibility follows the trading post level held by the tutorial manager: an
 * upgrade event leads to UpdateSubBuildingsVisibility, which shows or hides the children and
 * informs most of them through an interface. On clients the children arrive by replication, and
 * the OnRep methods set the parent and refresh the visibility again.
 */
#include "Buildables/KRBuildableTradingPost.h"

#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRBuildableHubTerminal.h"
#include "Buildables/KRTradingPostIntegratedBuildable.h"
#include "Components/SceneComponent.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInterface.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRTutorialIntroManager.h"
#include "TimerManager.h"
#include "World/KREventSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableTradingPost )
#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTradingPostIntegratedBuildable )

namespace
{
	// Children that have not begun play are passed over by the helpers below, so visibility has to
	// be refreshed again after they have.
	bool IsHubChildInPlay( const AKRBuildable* child ) { return IsValid( child ) && child->HasActorBegunPlay(); }

	void ShowHubChild( AKRBuildable* child, bool isVisible )
	{
		if( IsHubChildInPlay( child ) )
		{
			child->SetBuildableHiddenInGame( !isVisible );
		}
	}
}

AKRBuildableTradingPost::AKRBuildableTradingPost( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	const auto CreateLocation = [ this ]( const TCHAR* name )
	{
		USceneComponent* const Location = CreateDefaultSubobject<USceneComponent>( name );
		Location->SetupAttachment( RootComponent );
		Location->SetMobility( EComponentMobility::Static );
		return Location;
	};
	mGenerator1Location = CreateLocation( TEXT( "Generator1Location" ) );
	mGenerator2Location = CreateLocation( TEXT( "Generator2Location" ) );
	mStorageLocation = CreateLocation( TEXT( "StorageLocation" ) );
	mHubTerminalLocation = CreateLocation( TEXT( "HubTerminalLocation" ) );
	mWorkBenchLocation = CreateLocation( TEXT( "WorkBenchLocation" ) );
	mCalendarLocation = CreateLocation( TEXT( "CalendarLocation" ) );
	mMiniGameLocation = CreateLocation( TEXT( "MiniGameLocation" ) );
	mCharacterCustomizationLocation = CreateLocation( TEXT( "CharacterCustomizationLocation" ) );
	// The component name differs from the member's. Blueprints store their changes to a component
	// under this name, so renaming it would lose them.
	mRestroomLocation = CreateLocation( TEXT( "Potty" ) );
}

void AKRBuildableTradingPost::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildableTradingPost, mGenerators );
	DOREPLIFETIME( AKRBuildableTradingPost, mStorage );
	DOREPLIFETIME( AKRBuildableTradingPost, mHubTerminal );
	DOREPLIFETIME( AKRBuildableTradingPost, mWorkBench );
	DOREPLIFETIME( AKRBuildableTradingPost, mLocker );
	DOREPLIFETIME( AKRBuildableTradingPost, mRestroom );
	DOREPLIFETIME( AKRBuildableTradingPost, mCalendar );
	DOREPLIFETIME( AKRBuildableTradingPost, mMiniGame );
}

void AKRBuildableTradingPost::BeginPlay()
{
	// In this early call UpdateSubBuildingsVisibility does nothing, because HasActorBegunPlay is
	// still false.
	if( HasAuthority() )
	{
		// The content's event learns the level before its own BeginPlay.
		OnTradingPostUpgraded( GetTradingPostLevel(), true );
	}
	Super::BeginPlay();

	if( HasAuthority() )
	{
		AddAsRepresentation();
		if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
		{
			GameState->SetIsTradingPostBuilt( true );
		}
		SpawnTransientSubBuildings();
		TryAddEventSubBuildings();
		// Comes after both spawning steps so that the list of children is complete. Children that
		// were not spawned here get their parent by this call.
		SetupSubBuildingsDismantleRedirect();
	}

	UKRWhenReady::Call( this,
		[ this ]( UKRWhenReady::FAllSubsystems )
		{
			// Children of a loaded HUB may begin play after it.
			GetWorldTimerManager().SetTimerForNextTick( this, &AKRBuildableTradingPost::OnSubsystemsAvailable );
		} );
}

void AKRBuildableTradingPost::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// Leaving the level also ends play, but the HUB still counts as built then; the flag is
	// cleared when the actor is really destroyed.
	if( endPlayReason == EEndPlayReason::Destroyed && HasAuthority() )
	{
		RemoveAsRepresentation();
		if( AKRGameState* const GameState = AKRGameState::Get( GetWorld() ) )
		{
			GameState->SetIsTradingPostBuilt( false );
		}
	}
}

AKRSchematicManager* AKRBuildableTradingPost::GetSchematicManager()
{
	// Looked up on first use and kept. If the manager does not exist yet, the next call tries
	// again.
	if( !mSchematicManager )
	{
		mSchematicManager = AKRSchematicManager::Get( GetWorld() );
	}
	return mSchematicManager;
}

// ---------------------------------------------------------------------------------------------------------------------
// Spawning and dismantling the children

template<class T> void AKRBuildableTradingPost::SpawnMissingChild( TObjectPtr<T>& out_child, TSubclassOf<T> childClass, const USceneComponent* location )
{
	// A child that already exists is kept, so calling this again does not create a second one. A
	// missing class, as when no event supplies one, means no child.
	if( IsValid( out_child ) || !childClass || !location )
	{
		return;
	}
	// Takes over the marker's rotation and position but not its scale, which stays 1.
	const FTransform Transform( location->GetComponentQuat(), location->GetComponentLocation() );
	out_child = GetWorld()->SpawnActorDeferred<T>( childClass, Transform, this, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( out_child )
	{
		if( AActor* const Builder = GetBuildEffectInstigator() )
		{
			out_child->PlayBuildEffects( Builder );
		}
		// The parent is set between the deferred spawn and FinishSpawning, so it is in place
		// before the child begins play.
		Adopt( out_child );
		out_child->FinishSpawning( Transform );
	}
}

void AKRBuildableTradingPost::SpawnTransientSubBuildings()
{
	if( HasAuthority() )
	{
		SpawnMissingChild( mLocker, mLockerBuildableClass, mCharacterCustomizationLocation );
		SpawnMissingChild( mRestroom, mRestroomClass, mRestroomLocation );
	}
}

void AKRBuildableTradingPost::TryAddEventSubBuildings()
{
	if( const AKREventSubsystem* const Events = HasAuthority() ? AKREventSubsystem::Get( GetWorld() ) : nullptr )
	{
		SpawnMissingChild( mCalendar, Events->GetCalendarClassForCurrentEvent(), mCalendarLocation );
		SpawnMissingChild( mMiniGame, Events->GetHubMiniGameClassForCurrentEvent(), mMiniGameLocation );
	}
}

void AKRBuildableTradingPost::GetChildDismantleActors_Implementation( TArray<AActor*>& out_childDismantleActors ) const
{
	Super::GetChildDismantleActors_Implementation( out_childDismantleActors );

	TArray<AActor*> Parts;
	for( AKRBuildableGenerator* const Generator : mGenerators )
	{
		Parts.Add( Generator );
	}
	Parts.Append( TArray<AActor*>{ mStorage.Get(), mHubTerminal.Get(), mWorkBench.Get(), mLocker.Get(), mMiniGame.Get(), mCalendar.Get(), mRestroom.Get() } );
	// Children can be missing, for example the calendar when no event supplies its class, so null
	// and dying ones are filtered out before the list is handed on.
	out_childDismantleActors.Append( Parts.FilterByPredicate( []( const AActor* part ) { return IsValid( part ); } ) );
}

void AKRBuildableTradingPost::SetupSubBuildingsDismantleRedirect()
{
	TArray<AActor*> Parts;
	// Called through the interface, so a blueprint override of the list is respected.
	Execute_GetChildDismantleActors( this, Parts );
	for( AActor* const Part : Parts )
	{
		Adopt( Cast<AKRBuildable>( Part ) );
	}
}

void AKRBuildableTradingPost::Adopt( AKRBuildable* child )
{
	// Null is accepted, because callers pass failed casts and replicated pointers whose actor has
	// not arrived.
	if( child )
	{
		child->SetParentBuildableActor( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Showing the children by level

int32 AKRBuildableTradingPost::GetTradingPostLevel() const
{
	const AKRTutorialIntroManager* const Tutorial = AKRTutorialIntroManager::Get( GetWorld() );
	// Without a tutorial manager the level is 0, so a read in BeginPlay can come too early.
	// OnSubsystemsAvailable reads it again later.
	return Tutorial ? Tutorial->GetTradingPostLevel() : 0;
}

bool AKRBuildableTradingPost::IsTradingPostComplete() const { return GetTradingPostLevel() == AKRTutorialIntroManager::MaxTradingPostLevel; }

int32 AKRBuildableTradingPost::GetGeneratorVisibilityLevel( int32 index ) const
{
	const TArray<int32>& Levels = mGeneratorVisibilityLevels;
	// Generators beyond the end of the list use its last entry: with levels 1 and 3, index 0 gives
	// 1 and index 5 gives 3.
	return Levels.IsEmpty() ? 0 : Levels[ FMath::Clamp( index, 0, Levels.Num() - 1 ) ];
}

// Repeats the upgrade event on server and clients now that the level can be read. Build effects
// are suppressed unless the HUB is itself being built at this moment.
void AKRBuildableTradingPost::OnSubsystemsAvailable() { OnTradingPostUpgraded( GetTradingPostLevel(), !IsPlayingBuildEffect() ); }

void AKRBuildableTradingPost::OnTradingPostUpgraded_Implementation( int32 level, bool suppressBuildEffects ) { UpdateSubBuildingsVisibility(); }

void AKRBuildableTradingPost::UpdateSubBuildingsVisibility()
{
	// The upgrade event can come before play has begun; the later call from OnSubsystemsAvailable
	// then does the work.
	if( HasActorBegunPlay() )
	{
		UpdateTerminalAndWorkbenchVisibility();
		UpdateStorageVisibility();
		UpdateGeneratorVisibility();
		UpdateLockerVisibility();
		UpdateMiniGameAndCalendarVisibility();
		UpdatePottyVisibility();
	}
}

void AKRBuildableTradingPost::TellVisibility( AKRBuildable* child, bool isVisible ) const
{
	if( IsHubChildInPlay( child ) )
	{
		// An Execute_ call requires the object to implement the interface, so a child passed to
		// this method must do so.
		IKRTradingPostIntegratedBuildable::Execute_UpdateBuildableVisibility( child, isVisible, IsTradingPostComplete() );
	}
}

void AKRBuildableTradingPost::UpdateConstructedChild( AKRBuildable* child, bool isVisible ) const
{
	// While a child's build effect plays, its hidden state is left alone. The child is still told
	// its visibility, and a later refresh applies the hiding.
	if( child && !child->IsPlayingBuildEffect() )
	{
		ShowHubChild( child, isVisible );
	}
	TellVisibility( child, isVisible );
}

void AKRBuildableTradingPost::UpdateTerminalAndWorkbenchVisibility()
{
	// These two are reported as visible whatever the level is.
	TellVisibility( mHubTerminal, true );
	TellVisibility( mWorkBench, true );
}

void AKRBuildableTradingPost::UpdateStorageVisibility() { UpdateConstructedChild( mStorage, GetStorageVisibility() ); }

void AKRBuildableTradingPost::UpdateGeneratorVisibility()
{
	for( int32 Index = 0; Index < mGenerators.Num(); ++Index )
	{
		UpdateConstructedChild( mGenerators[ Index ], GetGeneratorVisibility( Index ) );
	}
}

void AKRBuildableTradingPost::UpdateLockerVisibility()
{
	// Applied even during a build effect, unlike in UpdateConstructedChild.
	ShowHubChild( mLocker, GetLockerVisibility() );
	TellVisibility( mLocker, GetLockerVisibility() );
}

void AKRBuildableTradingPost::UpdateMiniGameAndCalendarVisibility()
{
	// The mini game and the calendar are shown or hidden directly and get no call through the
	// interface.
	ShowHubChild( mMiniGame, GetMiniGameAndCalendarVisibility() );
	ShowHubChild( mCalendar, GetMiniGameAndCalendarVisibility() );
}

void AKRBuildableTradingPost::UpdatePottyVisibility()
{
	ShowHubChild( mRestroom, GetPottyVisibility() );
	TellVisibility( mRestroom, GetPottyVisibility() );
}

// ---------------------------------------------------------------------------------------------------------------------
// Children that arrive on a client

void AKRBuildableTradingPost::OnRep_Generators()
{
	// Entries can still be null while their actors have not reached this client; Adopt and the
	// visibility helpers pass over them.
	for( AKRBuildableGenerator* const Generator : mGenerators )
	{
		Adopt( Generator );
	}
	UpdateGeneratorVisibility();
}

void AKRBuildableTradingPost::OnRep_HubTerminalOrWorkBench()
{
	// Both pointers share this handler, so one may still be null when the other arrives.
	Adopt( mHubTerminal );
	Adopt( mWorkBench );
	UpdateTerminalAndWorkbenchVisibility();
}

void AKRBuildableTradingPost::OnRep_Storage()
{
	Adopt( mStorage );
	UpdateStorageVisibility();
}

void AKRBuildableTradingPost::OnRep_Locker()
{
	Adopt( mLocker );
	UpdateLockerVisibility();
}

void AKRBuildableTradingPost::OnRep_Potty()
{
	Adopt( mRestroom );
	UpdatePottyVisibility();
}

void AKRBuildableTradingPost::OnRep_Calendar()
{
	// The parent set on the server by Adopt is set here again for the client's own copy, before
	// the visibility is refreshed.
	Adopt( mCalendar );
	UpdateMiniGameAndCalendarVisibility();
}

void AKRBuildableTradingPost::OnRep_MiniGame()
{
	Adopt( mMiniGame );
	UpdateMiniGameAndCalendarVisibility();
}

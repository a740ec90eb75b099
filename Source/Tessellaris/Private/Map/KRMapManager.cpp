/*
 * Runs the map's markers, highlights and fog of war for a world. BeginPlay prepares the fog image,
 * connects to the representation manager and, on a client, asks for the fog and markers that the
 * authority holds. From then on representations reach the map through the three delegate handlers:
 * static ones clear fog when reported, and dynamic ones join a list that Tick works through. Tick
 * also uploads the fog image and, with authority, sends fog, markers and highlights onward.
 */
#include "Map/KRMapManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/StaticMeshComponent.h"
#include "DisplayDebugHelpers.h"
#include "Engine/Canvas.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "KRGameState.h"
#include "KRMarkerMessages.h"
#include "KRWhenReady.h"
#include "Map/KRHighlightedMarker.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMinimapCaptureActor.h"
#include "NiagaraComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRMapMarkerRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRMapManager )

AKRMapManager* AKRMapManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mMapManager ); }

AKRMapManager* AKRMapManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mMapManager ); }

AKRMapManager::AKRMapManager()
{
	mMarkerMessages = MakeShared<FMarkerMessages>();
	PrimaryActorTick.bCanEverTick = true;
	PrimaryActorTick.bStartWithTickEnabled = true;
	// Ten ticks a second at most; the pace at which dynamic actors clear fog depends on it.
	PrimaryActorTick.TickInterval = 0.1f;
	PrimaryActorTick.TickGroup = TG_DuringPhysics;
	SetHidden( false );
	RootComponent = CreateDefaultSubobject<USceneComponent>( TEXT( "RootComponent" ) );
	RootComponent->SetMobility( EComponentMobility::Static );

	// The values are copied once, and the fog code reads these members, so a later change to the
	// settings does not reach an existing manager.
	const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
	mLowestWorldLocation = Settings->mLowestWorldLocation;
	mHighestWorldLocation = Settings->mHighestWorldLocation;
	mFogOfWarUpperRangeMin = Settings->mFogOfWarUpperRangeMin;
	mFogOfWarUpperRangeMax = Settings->mFogOfWarUpperRangeMax;
	mFogOfWarGradientExpandValue = Settings->mFogOfWarGradientExpandValue;
	mEnableFogOfWarRevealCalculations = Settings->mEnableFogOfWarRevealCalculations;
	mEnableFogOfWarTextureUpdates = Settings->mEnableFogOfWarTextureUpdates;
}

void AKRMapManager::BeginPlay()
{
	Super::BeginPlay();
	// This has to come first: binding the representation manager can draw circles at once, and
	// they are written straight into the image that is sized here.
	SetupFogOfWarTexture();
	SetupRepresentationManager();
	if( HasAuthority() )
	{
		FollowSavedHighlights();
		RefreshHighlightedMarkers();
	}
	else
	{
		InitialFogOfWarRequest();
		InitialMapMarkerRequest();
		UKRWhenReady::Call( this, [ this ]( AKRIconDatabaseSubsystem& ) { ShowAllMapMarkersAnew(); } ); // Markers may have arrived before their icons.
	}
	if( AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>() )
	{
		GameState->mOnPlayerStateSlotDataUpdated.AddUniqueDynamic( this, &AKRMapManager::OnPlayerStateSlotDataUpdated );
	}
	// The task takes a copy of the image, so the image must have its final size by now. Circles
	// queued before this point wait in mPendingFogOfWarDraws.
	CreateFogOfWarTask();
}

void AKRMapManager::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// This waits for a task that is running.
	mFogOfWarTask.Reset();
}

void AKRMapManager::Tick( float deltaSeconds )
{
	Super::Tick( deltaSeconds );
	// A finished background run is merged before the upload, so its result shows in the same tick.
	// Circles that the next call queues are picked up on a later tick.
	UpdateFogOfWarTask();
	UpdateDynamicFogOfWar();
	UploadFogOfWarTexture();
	UpdateHighlightsOfAbsentPlayers();
	if( HasAuthority() )
	{
		TransferFogOfWarData();
		TransferMapMarkerData();
		SendPendingHighlights();
	}
}

TArray<AKRPlayerController*> AKRMapManager::GetRemotePlayers() const
{
	TArray<AKRPlayerController*> Players;
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		// The host's own controller on a listen server is local and needs no transfer, so it is
		// left out.
		if( AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() ); Controller && !Controller->IsLocalController() )
		{
			Players.Add( Controller );
		}
	}
	return Players;
}

AKRPlayerController* AKRMapManager::GetServerCaller() const
{
	// A client can call the server through its own player controller, which is the first one in
	// its world. With authority there is no server to call, hence null.
	return HasAuthority() ? nullptr : Cast<AKRPlayerController>( GetWorld()->GetFirstPlayerController() );
}

// ---------------------------------------------------------------------------------------------------------------------
// The representations

void AKRMapManager::SetupRepresentationManager()
{
	UKRWhenReady::Call( this,
		[ this ]( AKRActorRepresentationManager& manager )
		{
			// Binding comes before the saved markers, so that the handlers are already listening
			// when markers add representations.
			BindActorRepresentationManager( &manager );
			RecreateSavedMarkers();
		} );
}

void AKRMapManager::BindActorRepresentationManager( AKRActorRepresentationManager* manager )
{
	// Bindings to an earlier manager are dropped first, or its events would still arrive here.
	if( mActorRepresentationManager )
	{
		mActorRepresentationManager->mOnActorRepresentationAdded.RemoveAll( this );
		mActorRepresentationManager->mOnActorRepresentationRemoved.RemoveAll( this );
		mActorRepresentationManager->mOnActorRepresentationUpdated.RemoveAll( this );
	}
	mActorRepresentationManager = manager;
	manager->mOnActorRepresentationAdded.AddUniqueDynamic( this, &AKRMapManager::OnActorRepresentationAdded );
	manager->mOnActorRepresentationRemoved.AddUniqueDynamic( this, &AKRMapManager::OnActorRepresentationRemoved );
	manager->mOnActorRepresentationUpdated.AddUniqueDynamic( this, &AKRMapManager::OnActorRepresentationUpdated );

	// Representations that were added before the binding raised no event here, so they are treated
	// as newly added. The manager must not be null.
	TArray<UKRActorRepresentation*> Representations;
	manager->GetAllActorRepresentations( Representations );
	for( UKRActorRepresentation* const Representation : Representations )
	{
		OnActorRepresentationAdded( Representation );
	}
}

void AKRMapManager::OnActorRepresentationAdded( UKRActorRepresentation* representation )
{
	OnActorRepresentationUpdated( representation );
	MapToHighlightedMarker( representation );
}

void AKRMapManager::OnActorRepresentationUpdated( UKRActorRepresentation* representation )
{
	// A null representation counts as one that reveals nothing, so the cases below can use the
	// pointer.
	switch( representation ? representation->GetFogOfWarRevealType() : EFogOfWarRevealType::FOWRT_None )
	{
	case EFogOfWarRevealType::FOWRT_Static:
	case EFogOfWarRevealType::FOWRT_StaticNoGradient: UpdateFogOfWar( representation ); break;
	// Updates can arrive repeatedly for one actor; AddUnique keeps it from getting more than one
	// turn in UpdateDynamicFogOfWar.
	case EFogOfWarRevealType::FOWRT_Dynamic: mDynamicFogOfWarRevealActors.AddUnique( representation ); break;
	default: break;
	}
}

void AKRMapManager::OnActorRepresentationRemoved( UKRActorRepresentation* representation )
{
	mDynamicFogOfWarRevealActors.Remove( representation );
	// Forgetting the last location lets the actor clear fog right away if it is added again, even
	// if it has not moved.
	mActorMapToLocation.Remove( representation );
	if( const FHighlightedMarkerPair* const Highlight = FindHighlightOf( representation ) )
	{
		RemoveHighlight( Highlight->PlayerState );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Debugging

void AKRMapManager::DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos )
{
	// These names are the categories to switch on with the ShowDebug console command.
	static const FName MarkerCategory( TEXT( "MapMarkers" ) );
	static const FName FogCategory( TEXT( "FogOfWar" ) );

	FDisplayDebugManager& Display = canvas->DisplayDebugManager;
	Display.SetDrawColor( FColor::White );
	const auto SkipLines = [ &Display ]
	{
		for( int32 Line = 0; Line < 3; ++Line )
		{
			Display.DrawString( FString() );
		}
	};
	if( debugDisplay.IsDisplayOn( MarkerCategory ) )
	{
		SkipLines();
		DisplayMarkers( Display );
	}
	if( debugDisplay.IsDisplayOn( FogCategory ) )
	{
		SkipLines();
		Display.DrawString( FString::Printf( TEXT( "Num dynamic fog of war reveal actors %d" ), mDynamicFogOfWarRevealActors.Num() ) );
	}
}

void AKRMapManager::DisplayMarkers( FDisplayDebugManager& display ) const
{
	display.DrawString( FString::Printf( TEXT( "Num Markers %d/%d" ), GetNumMapMarkers(), GetMaxNumMapMarkers() ) );
	display.DrawString( FString::Printf( TEXT( "Can Add New Marker: %d" ), int32( CanAddNewMapMarker() ) ) );
	for( const FMapMarker& Marker : mMapMarkers )
	{
		// The array can hold invalid entries, which are passed over here.
		if( Marker.IsValid() )
		{
			display.DrawString( FString::Printf( TEXT( "Marker(%d) IconId(%d) Location(%s) Name(%s) CompassViewDistance(%s)" ), Marker.MarkerID, Marker.IconID,
				*Marker.Location.ToString(), *Marker.Name, *UEnum::GetValueAsString( Marker.CompassViewDistance ) ) );
		}
	}
	for( const FHighlightedMarkerPair& Pair : mHighlightedMarkers )
	{
		// A highlight can outlast its player state or its representation, so both are tested
		// before they are printed.
		const UKRActorRepresentation* const Representation = Pair.HighlightedMarker ? Pair.HighlightedMarker->mActorRepresentation : nullptr;
		display.DrawString( FString::Printf( TEXT( "Highlighted marker %s - %s" ),
			IsValid( Pair.PlayerState ) ? *Pair.PlayerState->GetPlayerName() : TEXT( "Invalid player state" ),
			Representation ? *Representation->GetRepresentationText().ToString() : TEXT( "Invalid actor representation" ) ) );
	}
	for( const auto& [ IconID, Component ] : mMapMarkerComponents )
	{
		display.DrawString( FString::Printf( TEXT( "IconID(%d) Num instances(%d)" ), IconID, Component->GetInstanceCount() ) );
	}
}

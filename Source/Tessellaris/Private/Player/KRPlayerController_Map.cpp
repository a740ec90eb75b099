/*
 * Links the player to the map: it notices which map area the pawn stands in, finds world positions
 * for pings and markers, and passes map changes between server and clients. CheckPawnMapArea looks
 * the area up and leaves the rest to EnterMapArea, which records it and informs the server.
 * Positions come from one of two traces on the same channel, one along the player's view and one
 * straight down through a point of the 2D map. The Server_ and Client_ functions keep no map data
 * themselves; they hand over to the map manager of the machine they run on.
 */
#include "Player/KRPlayerController.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/World.h"
#include "KRFiniteNumbers.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Map/KRMapArea.h"
#include "Map/KRMapAreaTexture.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMapFunctionLibrary.h"
#include "Map/KRMapManager.h"
#include "Map/KRMapMarkerWrapper.h"
#include "Map/KRMinimapCaptureActor.h"
#include "Map/KRWorldHeightData.h"
#include "Math/RotationMatrix.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRAttentionPingActor.h"
#include "Representation/KRMapMarkerRepresentation.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRUISettings.h"
#include "ZUZedivodav.h"

/** The channel on which pings and markers find their place. */
static constexpr ECollisionChannel PingTraceChannel = ECC_GameTraceChannel6;

// ---------------------------------------------------------------------------------------------------------------------
// Map areas

bool AKRPlayerController::InitMapAreaCheckFunction()
{
	AKRMinimapCaptureActor* const CaptureActor = UKRMapFunctionLibrary::GetMinimapCaptureActor( this );
	// The texture is kept, so later checks need no capture actor. If there is none yet the result
	// is false, and the next check tries again.
	mCachedMapAreaTexture = CaptureActor ? CaptureActor->GetMapAreaTexture() : nullptr;
	if( mCachedMapAreaTexture )
	{
		mCachedMapAreaTexture->InitMapAreaTexture( CaptureActor );
	}
	return mCachedMapAreaTexture != nullptr;
}

void AKRPlayerController::CheckPawnMapArea()
{
	// The right-hand side runs only while no texture is cached, so a capture actor that appears
	// late is still picked up.
	if( !GetPawn() || ( !mCachedMapAreaTexture && !InitMapAreaCheckFunction() ) )
	{
		return;
	}
	const TSubclassOf<UKRMapArea> Area = mCachedMapAreaTexture->GetMapAreaForWorldLocation( GetPawnLocation() );
	// A place without an area changes nothing: mCurrentMapArea goes on naming the last area
	// entered. Staying in the same area raises no second event.
	if( Area && Area != mCurrentMapArea )
	{
		EnterMapArea( Area );
	}
}

void AKRPlayerController::EnterMapArea( TSubclassOf<UKRMapArea> area )
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	mCurrentMapArea = area;
	// This has to be read before AddVisitedArea below, or the player's first visit would already
	// count as a return.
	mCurrentAreaWasPreviouslyVisited = IsValid( State ) && State->GetVisitedAreas().Contains( area );
	if( IsValid( State ) && IsLocalController() )
	{
		// Only the player's own machine adds the area, and tells the server. If the server added it first, the player would seem to know the area.
		State->AddVisitedArea( area );
	}
	// A host has added the area above and needs no call. For a remote player the server's copy of
	// the player state learns of it through this call.
	if( !HasAuthority() )
	{
		OnAreaEnteredServer( area );
	}

	MapAreaEntered.Broadcast( this, area );

	// OnAreaEnteredServer fills in the player state alone, so the game state gets the area only
	// where this method itself runs with authority.
	if( AKRGameState* const GameState = HasAuthority() ? GetWorld()->GetGameState<AKRGameState>() : nullptr )
	{
		GameState->AddUniqueVisistedMapArea( area );
	}
	// A host also has controllers for the other players. Without the local check, their areas
	// would overwrite the biome of the player at this machine.
	if( UZUZedivodav* const Telemetry = IsLocalController() ? UKRGameInstance::GetTelemetryInstanceFromWorld( GetWorld() ) : nullptr )
	{
		Telemetry->SetStateString( TEXT( "biome" ), area->GetName() );
	}
}

void AKRPlayerController::OnAreaEnteredServer_Implementation( TSubclassOf<UKRMapArea> newArea )
{
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>(); IsValid( State ) && newArea )
	{
		State->AddVisitedArea( newArea );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Pings

void AKRPlayerController::TraceLocationForPing( FHitResult& out_hit ) const
{
	// Unreal units are centimetres, so this reaches 1 km.
	constexpr double Range = 100000.0;
	FVector Location;
	FRotator Rotation;
	GetPlayerViewPoint( Location, Rotation );

	FCollisionQueryParams Parameters;
	// The line starts at the player's own view point and would otherwise end in his body or
	// vehicle. Character and pawn are listed separately because a driver's pawn is his vehicle.
	Parameters.AddIgnoredActor( this );
	Parameters.AddIgnoredActor( GetControlledCharacter() );
	Parameters.AddIgnoredActor( GetPawn() );
	Parameters.AddIgnoredActor( GetViewTarget() );
	GetWorld()->LineTraceSingleByChannel( out_hit, Location, Location + Rotation.Vector() * Range, PingTraceChannel, Parameters );
}

// The result is empty only without a capture actor or with NaN input. A trace that meets nothing
// still returns a hit, with bBlockingHit false and the plain map position as its location, so
// callers that need real ground must look at bBlockingHit.
TOptional<FHitResult> AKRPlayerController::TraceMapPosition( const FVector2D& normalizedLocation ) const
{
	AKRMinimapCaptureActor* const CaptureActor = UKRMapFunctionLibrary::GetMinimapCaptureActor( this );
	if( !CaptureActor || normalizedLocation.ContainsNaN() )
	{
		return {};
	}
	const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
	const FVector Position = UKRMapFunctionLibrary::GetWorldPosition( CaptureActor, normalizedLocation );
	// The line runs from the top down, so the first thing met is the highest surface: a roof is
	// found before the floor beneath it.
	const FVector Top( Position.X, Position.Y, Settings->mHighestWorldLocation );
	const FVector Bottom( Position.X, Position.Y, Settings->mLowestWorldLocation );

	FCollisionQueryParams Parameters;
	Parameters.AddIgnoredActor( this );
	FHitResult Hit;
	if( !GetWorld()->LineTraceSingleByChannel( Hit, Top, Bottom, PingTraceChannel, Parameters ) )
	{
		Hit.Location = Position;
		// Without a surface there is no direction to lean on. The zero normal makes
		// Server_SpawnAttentionPingActor_Implementation place the ping unrotated.
		Hit.Normal = FVector::ZeroVector;
	}
	return Hit;
}

void AKRPlayerController::SpawnAttentionPingFrom2DLoc( FVector2D normalizedLocation )
{
	if( const TOptional<FHitResult> Hit = TraceMapPosition( normalizedLocation ) )
	{
		Server_SpawnAttentionPingActor( Hit->Location, Hit->Normal );
	}
}

void AKRPlayerController::Server_SpawnAttentionPingActor_Implementation( FVector location, FVector normal )
{
	AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	// Location and normal arrive from a client. NaN or infinite numbers are turned away before
	// they can get into the transform of a spawned actor.
	if( !State || !mAttentionPingActorClass || !AreNumbersFinite( location, normal ) )
	{
		return;
	}
	// GetSafeNormal gives the zero vector for a normal too short to scale, and that fails
	// IsNormalized. So (0, 0, 2) becomes (0, 0, 1) and sets the ping's Z axis, while (0, 0, 0)
	// ends in the identity rotation.
	const FVector Up = normal.GetSafeNormal();
	const FTransform Transform( Up.IsNormalized() ? FRotationMatrix::MakeFromZ( Up ).ToQuat() : FQuat::Identity, location );
	// Spawning is deferred so that the owning player state is already set when FinishSpawning lets
	// the actor begin play.
	AKRAttentionPingActor* const Ping = GetWorld()->SpawnActorDeferred<AKRAttentionPingActor>(
		mAttentionPingActorClass, Transform, this, nullptr, ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn );
	if( Ping )
	{
		Ping->SetOwningPlayerState( State );
		Ping->FinishSpawning( Transform );
		Ping->SpawnAttentionPingEffects();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Placing markers

bool AKRPlayerController::AddMapMarkerFrom2DLoc( const FMapMarker& mapMarker, FVector2D normalizedLocation, FMapMarker& out_newMapMarker )
{
	AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	const TOptional<FHitResult> Hit = TraceMapPosition( normalizedLocation );
	if( !MapManager || !Hit )
	{
		return false;
	}
	// The caller's marker is const and only a template; the copy takes the traced location.
	FMapMarker Marker = mapMarker;
	Marker.Location = Hit->Location;
	// The ground is missed where its level is not loaded.
	if( const UKRWorldHeightData* const Heights = Hit->bBlockingHit ? nullptr : GetDefault<UKRMapCompassSettings>()->GetWorldHeightData() )
	{
		// Only the height is replaced. X and Y already come from the same normalized location,
		// whether the ground was hit or not.
		Marker.Location.Z = Heights->GetZValueFromNormalizedPosition( normalizedLocation );
	}
	return MapManager->AddNewMapMarker( Marker, out_newMapMarker );
}

void AKRPlayerController::OnAddMapMarkerPressed()
{
	UKRGameUI* const GameUI = GetGameUI();
	AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	// While an interact widget is active the key does nothing, so a second marker widget cannot be
	// stacked on the first.
	if( ( GameUI && GameUI->HasActiveInteractWidget() ) || !MapManager )
	{
		return;
	}
	FHitResult Hit;
	TraceLocationForPing( Hit );
	if( !Hit.bBlockingHit )
	{
		return;
	}

	FMapMarker Marker;
	// Looking at an existing marker fills Marker with it, and the widget then opens for that one
	// instead of adding another on top.
	const bool IsNew = !MapManager->FindMapMarkerFromHitResult( Hit, Marker );
	if( IsNew )
	{
		const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
		// The limit is checked for new markers only, so existing ones can still be opened when the
		// map is full.
		if( !MapManager->CanAddNewMapMarker() )
		{
			if( GameUI )
			{
				GameUI->ShowTextNotification( Settings->mMapMarkerFailedToAddMessage );
			}
			return;
		}
		FMapMarker Stamp;
		Stamp.Location = Hit.Location;
		Stamp.MapMarkerType = ERepresentationType::RT_Stamp;
		Stamp.IconID = Settings->mDefaultStampIconID;
		// Stamp is only the request. Marker receives the result, and it is what the widget gets
		// below.
		MapManager->AddNewMapMarker( Stamp, Marker );
	}
	OpenMapMarkerWidget( GameUI, Marker, IsNew, Hit.GetActor() );
}

void AKRPlayerController::OpenMapMarkerWidget( UKRGameUI* gameUI, const FMapMarker& mapMarker, bool isNewMarker, AActor* hitActor )
{
	UClass* const WidgetClass = GetDefault<UKRUISettings>()->mAddMapMarkerWidget.LoadSynchronous();
	if( !WidgetClass )
	{
		UE_LOG( LogGame, Error, TEXT( "No add map marker widget specified in UKRUISettings" ) );
		return;
	}
	if( UKRInteractWidget* const Widget = gameUI ? CreateWidget<UKRInteractWidget>( this, WidgetClass, TEXT( "AddMapMarkerWidget" ) ) : nullptr )
	{
		// The wrapper has the widget as its outer, and it is filled and attached before
		// PushWidget, so the widget has its marker by the time it is shown.
		UKRMapMarkerWrapper* const Wrapper = NewObject<UKRMapMarkerWrapper>( Widget );
		Wrapper->mIsNewMarker = isNewMarker;
		Wrapper->mMapMarker = mapMarker;
		Wrapper->mHitActor = hitActor;
		Widget->mInteractObject = Wrapper;
		gameUI->PushWidget( Widget );
	}
}

void AKRPlayerController::EnterMapMarkerMode()
{
	mIsInMapMarkerMode = true;
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SetMapMarkerComponentsVisible( true );
	}
}

void AKRPlayerController::ExitMapMarkerMode()
{
	mIsInMapMarkerMode = false;
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SetMapMarkerComponentsVisible( false );
		// The hover goes too, so no marker stays hovered after the mode has ended.
		MapManager->ClearHoveredMapMarker();
	}
}

void AKRPlayerController::UpdateHoveredMapMarker()
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		FHitResult Hit;
		TraceLocationForPing( Hit );
		// A trace without a hit is passed on as well, unlike in OnAddMapMarkerPressed, so the map
		// manager also hears that the player looks at nothing.
		MapManager->UpdateHoveredMapMarker( Hit );
	}
}

void AKRPlayerController::OnInteractWidgetAddedOrRemoved( UKRInteractWidget* widget, bool added )
{
	UKRGameUI* const GameUI = GetGameUI();
	if( GameUI )
	{
		GameUI->OnInteractWidgetAddedOrRemoved( widget, added );
	}
	if( AKRCharacterPlayer* const PlayerCharacter = GetPawn<AKRCharacterPlayer>() )
	{
		PlayerCharacter->OnInteractWidgetAddedOrRemoved( widget, added );
	}
	// A widget just added counts as open whatever the list says. On removal the list decides: if
	// two were open and one closes, the other still keeps the marker mode context unbound.
	const bool IsAnyOpen = added || ( GameUI && !GameUI->GetOpenInteractWidgets().IsEmpty() );
	SetMappingContextBound( mMappingContextMapMarkerMode, !IsAnyOpen, GetMappingContextPriority() );
	// An opening widget has just taken away the mapping context of this mode, so the mode itself
	// ends with it.
	if( added && mIsInMapMarkerMode )
	{
		ExitMapMarkerMode();
	}
	if( widget && widget->mFlushMouseKeysOnOpen )
	{
		FlushMouseKeys();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Passing changes of the map on

void AKRPlayerController::Server_AddMapMarker_Implementation( const FMapMarker& mapMarker )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		// The controller passes itself along, so the map manager knows which player asked.
		MapManager->AddMapMarkerFromPlayer( this, mapMarker );
	}
}

void AKRPlayerController::Server_RemoveMapMarker_Implementation( int32 index )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->RemoveMapMarkerFromPlayer( this, index );
	}
}

void AKRPlayerController::Server_SetHighlighMarker_Implementation( AKRPlayerState* krPlayerState, int32 markerID )
{
	AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	// A player may only set his own highlight: a request that names another player's state is
	// dropped. The separate null check matters, since two null states would compare as equal.
	if( MapManager && krPlayerState && krPlayerState == PlayerState )
	{
		MapManager->SetHighlightFromPlayer( this, markerID );
	}
}

void AKRPlayerController::Server_SetHighlightRepresentation_Implementation( AKRPlayerState* krPlayerState, UKRActorRepresentation* actorRepresentation )
{
	AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	if( MapManager && krPlayerState && krPlayerState == PlayerState )
	{
		MapManager->SetHighlightFromPlayer( this, actorRepresentation );
	}
}

void AKRPlayerController::Client_OnMapMarkerAdded_Implementation( const FMapMarker& mapMarker )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->AddIndexedMapMarker( mapMarker );
	}
}

void AKRPlayerController::Client_OnMapMarkerRemoved_Implementation( int32 index )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->RemoveMapMarkerOnIndex( index );
	}
}

void AKRPlayerController::Client_OnMarkerHighlighted_Implementation( AKRPlayerState* krPlayerState, int32 markerID )
{
	// Whoever has just removed this marker himself must still see that the other one is no longer highlighted.
	if( const AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		// The implementation is called directly because this already runs on the right machine. A
		// marker that is gone gives a null representation, which clears the highlight.
		Client_OnRepresentationHighlighted_Implementation( krPlayerState, MapManager->FindMapMarkerRepresentation( markerID ) );
	}
}

void AKRPlayerController::Client_OnRepresentationHighlighted_Implementation( AKRPlayerState* krPlayerState, UKRActorRepresentation* actorRepresentation )
{
	// A player hears of his own changes too, so there may be nothing left to clear.
	AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() );
	// A null representation means clearing. If this player has nothing highlighted either, the
	// call ends here without touching the map manager.
	if( MapManager && ( actorRepresentation || MapManager->GetHighlightedActorRepresentation( krPlayerState ) ) )
	{
		MapManager->OnSetHighLightMarker( krPlayerState, actorRepresentation );
	}
}

void AKRPlayerController::Server_RequestMapMarkerData_Implementation()
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->RequestMapMarkerData( this );
	}
}

void AKRPlayerController::Client_TransferMapMarkerData_Implementation( const TArray<FMapMarker>& mapMarkers )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SyncMapMarkerChanges( mapMarkers );
	}
}

void AKRPlayerController::Server_RequestFogOfWarData_Implementation()
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		// As with the markers, the controller names itself as the one who wants the data.
		MapManager->RequestFogOfWarData( this );
	}
}

void AKRPlayerController::Client_TransferFogOfWarData_Implementation( const TArray<uint8>& fogOfWarRawData, int32 finalIndex )
{
	if( AKRMapManager* const MapManager = AKRMapManager::Get( GetWorld() ) )
	{
		MapManager->SyncFogOfWarChanges( fogOfWarRawData, finalIndex );
	}
}

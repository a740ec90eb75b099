/*
 * Shows a player's highlight on a map marker or actor and keeps the machines in agreement about
 * it. A local change goes through SetHighLightMarker, which applies it here and then asks the
 * server or, on the server, tells the remote players. The server sends what mHighlightedMarkers
 * holds at that moment, not what was asked for, and retries through mPendingHighlights until the
 * receiver can resolve the objects in the message. An entry can outlive its representation: it
 * then waits, with nothing shown, until RefreshHighlightedMarkers finds its target again.
 */
#include "Map/KRMapManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/ActorChannel.h"
#include "Engine/NetConnection.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "KRMarkerMessages.h"
#include "Map/KRHighlightedMarker.h"
#include "Map/KRMapCompassSettings.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "NiagaraComponent.h"
#include "NiagaraFunctionLibrary.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRMapMarkerRepresentation.h"

static const FName HighlightMeshColor( TEXT( "PlayerColor" ) );
static const FName HighlightEffectColor( TEXT( "Cd" ) );

// A valid player state alone is not enough, as it can outlast the player's presence.
// UpdateHighlightsOfAbsentPlayers relies on that difference.
static bool IsPlayerPresent( const AKRPlayerState* playerState ) { return IsValid( playerState ) && playerState->IsInPlayerArray(); }

static void ShowHighlightColor( const UKRHighlightedMarker& highlight, const FLinearColor& color )
{
	// Relies on the dynamic instance that SpawnHighLightMarkerMeshComp puts in slot 0. With no
	// material set, the cast gives null and the mesh is left uncoloured.
	UMaterialInterface* const Material = highlight.mStaticMeshComponent ? highlight.mStaticMeshComponent->GetMaterial( 0 ) : nullptr;
	if( UMaterialInstanceDynamic* const DynamicMaterial = Cast<UMaterialInstanceDynamic>( Material ) )
	{
		DynamicMaterial->SetVectorParameterValue( HighlightMeshColor, color );
	}
	if( highlight.mNiagaraComponent )
	{
		highlight.mNiagaraComponent->SetVariableLinearColor( HighlightEffectColor, color );
	}
}

static void PlaceHighlight( const UKRHighlightedMarker& highlight, const FVector& location )
{
	if( highlight.mStaticMeshComponent )
	{
		highlight.mStaticMeshComponent->SetWorldLocation( location );
	}
	if( highlight.mNiagaraComponent )
	{
		highlight.mNiagaraComponent->SetWorldLocation( location );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Finding

const FHighlightedMarkerPair* AKRMapManager::FindHighlight( const AKRPlayerState* playerState ) const
{
	// The result points into mHighlightedMarkers and is stale once a highlight is added or
	// removed.
	return mHighlightedMarkers.FindByPredicate( [ playerState ]( const FHighlightedMarkerPair& pair ) { return pair.PlayerState == playerState; } );
}

const FHighlightedMarkerPair* AKRMapManager::FindHighlightOf( const UKRActorRepresentation* representation ) const
{
	// A waiting highlight has a null mActorRepresentation, so without the null check below a null
	// representation would match it.
	const auto IsOfIt = [ representation ]( const FHighlightedMarkerPair& pair )
	{ return pair.HighlightedMarker && pair.HighlightedMarker->mActorRepresentation == representation; };
	return representation ? mHighlightedMarkers.FindByPredicate( IsOfIt ) : nullptr;
}

UKRHighlightedMarker* AKRMapManager::GetHighlightedActorRepresentation( const AKRPlayerState* playerState ) const
{
	const FHighlightedMarkerPair* const Highlight = FindHighlight( playerState );
	return Highlight ? Highlight->HighlightedMarker.Get() : nullptr;
}

// Returns false when the player is not present, even if his entry still exists. The out values are
// then left untouched, so callers set defaults first.
bool AKRMapManager::IsActorRepresentationHighlighted( const UKRActorRepresentation* representation, FLinearColor& out_color, bool& out_byLocalPlayer ) const
{
	const FHighlightedMarkerPair* const Highlight = FindHighlightOf( representation );
	if( !Highlight || !IsPlayerPresent( Highlight->PlayerState ) )
	{
		return false;
	}
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	if( const AKRPlayerState* const LocalPlayer = Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr )
	{
		out_byLocalPlayer = LocalPlayer == Highlight->PlayerState;
	}
	out_color = Highlight->PlayerState->GetPlayerColorData().PingColor;
	return true;
}

FLinearColor AKRMapManager::IsMarkerHighlighted( const FMapMarker& mapMarker, bool& out_IsHighlighted, bool& out_HighlightedByLocalPlayer ) const
{
	FLinearColor Color = FLinearColor::Black;
	if( const UKRMapMarkerRepresentation* const Representation = FindMapMarkerRepresentation( mapMarker ) )
	{
		out_IsHighlighted = IsActorRepresentationHighlighted( Representation, Color, out_HighlightedByLocalPlayer );
	}
	return Color;
}

// ---------------------------------------------------------------------------------------------------------------------
// Changing

void AKRMapManager::SetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation )
{
	// The local change comes first so that it shows without waiting for the server. On the server
	// the order is essential: the sync reads the list, and would otherwise send the old highlight.
	OnSetHighLightMarker( playerState, representation );
	SyncSetHighLightMarker( playerState, representation );
}

void AKRMapManager::SetMarkerHighlighted( const FMapMarker& mapMarker, bool highlighted )
{
	const APlayerController* const Controller = GetWorld()->GetFirstPlayerController();
	AKRPlayerState* const PlayerState = Controller ? Controller->GetPlayerState<AKRPlayerState>() : nullptr;
	// WithPresentID is needed because the caller's copy may carry an ID that has since moved. To
	// clear, null is passed on, which ends the local player's highlight whatever it is on.
	UKRActorRepresentation* const Representation = highlighted ? FindMapMarkerRepresentation( WithPresentID( mapMarker ) ) : nullptr;
	if( PlayerState && ( Representation || !highlighted ) )
	{
		SetHighLightMarker( PlayerState, Representation );
	}
}

void AKRMapManager::OnSetHighLightMarker( AKRPlayerState* playerState, int32 markerID )
{
	if( UKRMapMarkerRepresentation* const Representation = FindMapMarkerRepresentation( markerID ) )
	{
		OnSetHighLightMarker( playerState, Representation );
	}
}

// Keeps one highlight per player and one player per representation. Say A has marker 2 and B has
// marker 5. If A picks 5, B's highlight goes, then A's on 2, and then A's on 5 is added. If A
// picks 2 again, his highlight just moves to where marker 2 is now. Null removes it. An absent
// player or a representation that can't be highlighted changes nothing.
void AKRMapManager::OnSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation )
{
	if( !IsPlayerPresent( playerState ) || ( representation && !representation->CanBeHighlighted() ) )
	{
		UE_LOG( LogMapManager, Verbose, TEXT( "Skipping OnSetHighLightMarker (%s)" ),
			IsValid( playerState ) ? *playerState->GetPlayerName() : TEXT( "Invalid Playerstate" ) );
		return;
	}
	const FHighlightedMarkerPair* const OldHighlight = FindHighlight( playerState );
	if( !representation )
	{
		UE_CLOG( !OldHighlight, LogMapManager, Warning, TEXT( "Actor representation marker was already removed" ) );
		RemoveHighlight( playerState );
		return;
	}

	const FHighlightedMarkerPair* const SameHighlight = FindHighlightOf( representation );
	// The first check matters: if both searches fail, the two null pointers are equal too.
	if( SameHighlight && SameHighlight == OldHighlight )
	{
		MoveHighlightOf( *representation );
		return;
	}
	if( SameHighlight )
	{
		// Copied out because the removal makes both SameHighlight and OldHighlight stale.
		AKRPlayerState* const OtherPlayer = SameHighlight->PlayerState;
		RemoveHighlight( OtherPlayer );
		if( HasAuthority() )
		{
			// A machine that has not received this player yet does not hear of his highlight in time.
			SyncSetHighLightMarker( OtherPlayer, nullptr );
		}
	}
	RemoveHighlight( playerState );
	AddHighlight( *playerState, *representation );
}

void AKRMapManager::AddHighlight( AKRPlayerState& playerState, UKRActorRepresentation& representation )
{
	const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
	const FVector Location = representation.GetActorLocation();
	const FLinearColor Color = playerState.GetPlayerColorData().PingColor;

	UKRHighlightedMarker* const Highlight = representation.CreateHighlightedMarker( this );
	Highlight->mActorRepresentation = &representation;
	// The effect has priority, and the mesh is tried only when no effect is set. If neither is
	// available, the highlight is still listed and announced.
	if( UNiagaraSystem* const Effect = Settings->GetHighlightedMarkerNiagaraSystem() )
	{
		// The false turns off automatic destruction, so the component lasts until DetachHighlight
		// destroys it.
		Highlight->mNiagaraComponent = UNiagaraFunctionLibrary::SpawnSystemAtLocation(
			this, Effect, Location, FRotator::ZeroRotator, FVector::OneVector, false );
	}
	else if( UStaticMeshComponent* const Mesh = SpawnHighLightMarkerMeshComp() )
	{
		Mesh->SetWorldScale3D( Settings->mHighlightMarkerMeshScale );
		Highlight->mStaticMeshComponent = Mesh;
	}
	PlaceHighlight( *Highlight, Location );
	ShowHighlightColor( *Highlight, Color );
	UE_LOG( LogMapManager, Verbose, TEXT( "Added new highlighted marker(%s) at location %s" ), *Color.ToString(), *Location.ToString() );

	// Listed before the event, so that a listener who calls IsActorRepresentationHighlighted
	// already finds it.
	mHighlightedMarkers.Add( { &playerState, Highlight } );
	FollowPlayerState( &playerState );
	OnMarkerHighlightUpdated( &playerState, &representation, true );
}

void AKRMapManager::MoveHighlightOf( const UKRActorRepresentation& representation )
{
	if( const FHighlightedMarkerPair* const Highlight = FindHighlightOf( &representation ) )
	{
		PlaceHighlight( *Highlight->HighlightedMarker, representation.GetActorLocation() );
	}
}

void AKRMapManager::RemoveHighlight( AKRPlayerState* playerState )
{
	const FHighlightedMarkerPair* const Highlight = FindHighlight( playerState );
	if( !Highlight )
	{
		return;
	}
	// The events of the change see the list without it.
	const FHighlightedMarkerPair Removed = *Highlight;
	// Highlight is stale from here on; Removed keeps the highlight object reachable for
	// DetachHighlight.
	mHighlightedMarkers.RemoveAll( [ playerState ]( const FHighlightedMarkerPair& pair ) { return pair.PlayerState == playerState; } );
	DetachHighlight( Removed );
	UE_LOG( LogMapManager, Verbose, TEXT( "Remove highlighted marker(%s)" ), IsValid( playerState ) ? *playerState->GetPlayerName() : TEXT( "None" ) );
}

// Takes away what is shown but leaves the list alone. On its own it turns the entry into a waiting
// one, which still knows its player and target. Fields are cleared on the way, so a second call
// finds nothing to destroy and sends no second event.
void AKRMapManager::DetachHighlight( const FHighlightedMarkerPair& pair )
{
	UKRHighlightedMarker* const Highlight = pair.HighlightedMarker;
	if( !Highlight )
	{
		return;
	}
	if( Highlight->mStaticMeshComponent )
	{
		Highlight->mStaticMeshComponent->DestroyComponent();
		Highlight->mStaticMeshComponent = nullptr;
	}
	if( Highlight->mNiagaraComponent )
	{
		Highlight->mNiagaraComponent->DestroyComponent();
		Highlight->mNiagaraComponent = nullptr;
	}
	if( UKRActorRepresentation* const Representation = Highlight->mActorRepresentation )
	{
		// Cleared before the event so that FindHighlightOf no longer matches, even when the entry
		// stays in the list.
		Highlight->mActorRepresentation = nullptr;
		OnMarkerHighlightUpdated( pair.PlayerState, Representation, false );
	}
}

UStaticMeshComponent* AKRMapManager::SpawnHighLightMarkerMeshComp()
{
	const UKRMapCompassSettings* const Settings = GetDefault<UKRMapCompassSettings>();
	UStaticMesh* const Mesh = Settings->GetHighlightedMarkerMesh();
	if( !Mesh )
	{
		UE_LOG( LogMapManager, Error, TEXT( "No mHighlightedMarkerMesh selected in UKRMapCompassSettings" ) );
		return nullptr;
	}
	UStaticMeshComponent* const Component = NewObject<UStaticMeshComponent>( this );
	Component->SetMobility( EComponentMobility::Movable );
	Component->SetupAttachment( RootComponent );
	Component->SetStaticMesh( Mesh );
	Component->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	if( UMaterialInterface* const Material = Settings->GetHighlightedMarkerMaterial() )
	{
		Component->CreateDynamicMaterialInstance( 0, Material );
	}
	else
	{
		UE_LOG( LogMapManager, Error, TEXT( "No mHighlightedMarkerMaterial selected in UKRMapCompassSettings" ) );
	}
	Component->RegisterComponent();
	return Component;
}

void AKRMapManager::OnMarkerHighlightUpdated( AKRPlayerState* playerState, UKRActorRepresentation* representation, bool highlighted )
{
	if( const UKRMapMarkerRepresentation* const Marker = Cast<UKRMapMarkerRepresentation>( representation ) )
	{
		// On removal playerState may be invalid, so his colour is read only when highlighting.
		HighlightMapMarkerObject( Marker->GetMapMarker(), highlighted, highlighted ? playerState->GetPlayerColorData().PingColor : FLinearColor::Black );
	}
	if( mActorRepresentationManager )
	{
		mActorRepresentationManager->UpdateRepresentation( representation );
	}
	mOnMarkerHighlightUpdated.Broadcast( representation, highlighted, playerState );
}

void AKRMapManager::OnPlayerStateSlotDataUpdated( AKRPlayerState* playerState )
{
	if( const UKRHighlightedMarker* const Highlight = playerState ? GetHighlightedActorRepresentation( playerState ) : nullptr )
	{
		ShowHighlightColor( *Highlight, playerState->GetPlayerColorData().PingColor );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Players who leave and return

void AKRMapManager::UpdateHighlightsOfAbsentPlayers()
{
	// Iterates over a copy because RemoveHighlight changes the list. The copies share the
	// highlight objects, so DetachHighlight also affects the listed entries.
	for( const FHighlightedMarkerPair& Pair : TArray<FHighlightedMarkerPair>( mHighlightedMarkers ) )
	{
		if( IsPlayerPresent( Pair.PlayerState ) )
		{
			continue;
		}
		// The server keeps the entry while the player state exists, so that the highlight can
		// return with the player. Clients drop it.
		if( HasAuthority() && IsValid( Pair.PlayerState ) )
		{
			DetachHighlight( Pair );
		}
		else
		{
			RemoveHighlight( Pair.PlayerState );
		}
	}
}

void AKRMapManager::FollowPlayerState( AKRPlayerState* playerState )
{
	// Keeps this manager bound once per player state, however often it is followed.
	playerState->mOnReplaced.RemoveAll( this );
	// The entry passes to the replacement, which is followed in turn so that a later replacement
	// works too. The captured playerState is only compared, not dereferenced.
	playerState->mOnReplaced.AddWeakLambda( this,
		[ this, playerState ]( AKRPlayerState* replacement )
		{
			for( FHighlightedMarkerPair& Pair : mHighlightedMarkers )
			{
				if( Pair.PlayerState == playerState )
				{
					Pair.PlayerState = replacement;
					FollowPlayerState( replacement );
				}
			}
		} );
}

void AKRMapManager::FollowSavedHighlights()
{
	// Without a player or a highlight object there is nothing to follow. The others are bound
	// anew, since a bound lambda can't be stored in a save.
	mHighlightedMarkers.RemoveAll( []( const FHighlightedMarkerPair& pair ) { return !IsValid( pair.PlayerState ) || !pair.HighlightedMarker; } );
	for( const FHighlightedMarkerPair& Pair : mHighlightedMarkers )
	{
		FollowPlayerState( Pair.PlayerState );
	}
}

UKRActorRepresentation* AKRMapManager::FindRepresentationOf( const UKRHighlightedMarker& highlight ) const
{
	if( const UKRHighlightedMarker_MapMarker* const Marker = Cast<UKRHighlightedMarker_MapMarker>( &highlight ) )
	{
		return FindMapMarkerRepresentation( Marker->mMapMarker );
	}
	const UKRHighlightedMarker_Actor* const Actor = Cast<UKRHighlightedMarker_Actor>( &highlight );
	return Actor && mActorRepresentationManager ? mActorRepresentationManager->FindActorRepresentation( Cast<AActor>( Actor->mActor ) ) : nullptr;
}

void AKRMapManager::RefreshHighlightedMarkers()
{
	for( const FHighlightedMarkerPair& Pair : TArray<FHighlightedMarkerPair>( mHighlightedMarkers ) )
	{
		const bool IsWaiting = Pair.HighlightedMarker && !Pair.HighlightedMarker->mActorRepresentation && IsPlayerPresent( Pair.PlayerState );
		UKRActorRepresentation* const Representation = IsWaiting ? FindRepresentationOf( *Pair.HighlightedMarker ) : nullptr;
		if( Representation && Representation->CanBeHighlighted() )
		{
			UE_LOG( LogMapManager, Verbose, TEXT( "Mapped %s to highlighted marker" ), *Representation->GetName() );
			// Swaps the waiting entry for a complete one and tells the other machines. If somebody
			// else has highlighted the same target meanwhile, he loses it to the returning player.
			SetHighLightMarker( Pair.PlayerState, Representation );
		}
	}
}

void AKRMapManager::MapToHighlightedMarker( const UKRActorRepresentation* representation )
{
	const AActor* const RealActor = representation ? representation->GetRealActor() : nullptr;
	const auto IsWaitingForActor = [ RealActor ]( const FHighlightedMarkerPair& pair )
	{
		const UKRHighlightedMarker_Actor* const Highlight = Cast<UKRHighlightedMarker_Actor>( pair.HighlightedMarker );
		return Highlight && !Highlight->mActorRepresentation && Highlight->mActor == RealActor;
	};
	// Without the check of RealActor, a representation that has no actor would match a waiting
	// highlight whose mActor is null.
	if( RealActor && mHighlightedMarkers.ContainsByPredicate( IsWaitingForActor ) )
	{
		RefreshHighlightedMarkers();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Telling the other machines

void AKRMapManager::SetHighlightFromPlayer( AKRPlayerController* sender, int32 markerID )
{
	AKRPlayerState* const PlayerState = sender->GetPlayerState<AKRPlayerState>();
	// An ID that resolves to INDEX_NONE matches no marker, so the highlight stays as it was.
	OnSetHighLightMarker( PlayerState, mMarkerMessages->ResolveSlot( sender, markerID, mMapMarkers ) );
	// The null is no removal: on the server the representation is ignored and the state of the
	// list is sent. This also follows a refused request, so that players are told what holds.
	SyncSetHighLightMarker( PlayerState, nullptr );
}

void AKRMapManager::SetHighlightFromPlayer( AKRPlayerController* sender, UKRActorRepresentation* representation )
{
	AKRPlayerState* const PlayerState = sender->GetPlayerState<AKRPlayerState>();
	// The representation may have been removed since he has sent this.
	if( !representation || ( mActorRepresentationManager && mActorRepresentationManager->IsReplicatedRepresentation( representation ) ) )
	{
		// Null ends his highlight. A representation that is not replicated is refused, as it could
		// not be named to the other players.
		OnSetHighLightMarker( PlayerState, representation );
	}
	SyncSetHighLightMarker( PlayerState, nullptr );
}

void AKRMapManager::SyncSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation )
{
	// On a client the change is a request to the server: map markers travel as an ID, other
	// representations as an object, and a removal as a null object.
	if( AKRPlayerController* const Caller = GetServerCaller() )
	{
		if( const UKRMapMarkerRepresentation* const Marker = Cast<UKRMapMarkerRepresentation>( representation ) )
		{
			Caller->Server_SetHighlighMarker( playerState, Marker->GetMapMarker().MarkerID );
		}
		else
		{
			Caller->Server_SetHighlightRepresentation( playerState, representation );
		}
		return;
	}
	for( AKRPlayerController* const Player : GetRemotePlayers() )
	{
		SendHighlight( Player, playerState );
	}
}

void AKRMapManager::SendHighlight( AKRPlayerController* receiver, AKRPlayerState* playerState )
{
	// Names the receiver and the player but not the target. If he picks marker 3 and then 5 before
	// the receiver is ready, AddUnique keeps one entry and the retry sends 5.
	const FPendingHighlight Highlight = { receiver, playerState };
	if( !IsPlayerPresent( playerState ) || TrySendHighlight( *receiver, *playerState ) )
	{
		mPendingHighlights.Remove( Highlight );
	}
	else
	{
		mPendingHighlights.AddUnique( Highlight );
	}
}

void AKRMapManager::SendPendingHighlights()
{
	// Copied because SendHighlight removes the entries that succeed.
	for( const FPendingHighlight& Highlight : TArray<FPendingHighlight>( mPendingHighlights ) )
	{
		if( AKRPlayerController* const Receiver = Highlight.Receiver.Get() )
		{
			SendHighlight( Receiver, Highlight.PlayerState.Get() );
		}
	}
	mPendingHighlights.RemoveAll( []( const FPendingHighlight& highlight ) { return !highlight.Receiver.IsValid(); } );
}

bool AKRMapManager::TrySendHighlight( AKRPlayerController& receiver, AKRPlayerState& playerState ) const
{
	UNetConnection* const Connection = receiver.GetNetConnection();
	const UActorChannel* const StateChannel = Connection ? Connection->FindActorChannelRef( &playerState ) : nullptr;
	// Until the client has acknowledged the player state's channel, the reference to it could
	// arrive as null.
	if( !StateChannel || !StateChannel->OpenAcked )
	{
		return false;
	}
	const UKRHighlightedMarker* const Highlight = GetHighlightedActorRepresentation( &playerState );
	UKRActorRepresentation* const Representation = Highlight ? Highlight->mActorRepresentation.Get() : nullptr;
	if( const UKRMapMarkerRepresentation* const Marker = Cast<UKRMapMarkerRepresentation>( Representation ) )
	{
		receiver.Client_OnMarkerHighlighted( &playerState, Marker->GetMapMarker().MarkerID );
		return true;
	}
	const bool IsReplicated = Representation && mActorRepresentationManager->IsReplicatedRepresentation( Representation );
	if( IsReplicated && !mActorRepresentationManager->HasClientReceived( Representation, Connection ) )
	{
		return false;
	}
	// No highlight, a waiting one and one on an unreplicated representation are sent alike, as
	// null.
	receiver.Client_OnRepresentationHighlighted( &playerState, IsReplicated ? Representation : nullptr );
	return true;
}

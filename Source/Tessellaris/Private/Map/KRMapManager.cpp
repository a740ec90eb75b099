#include "Map/KRMapManager.h"

#include "Engine/World.h"
#include "KRFiniteColors.h"
#include "KRGameState.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Representation/KRActorRepresentation.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRMapManager)

static bool HasStorableValues( const FMapMarker& marker )
{
	return !marker.Location.ContainsNaN() && FMath::IsFinite( marker.Scale ) && AreColorsFinite( { marker.Color } )
		&& FMath::Max( marker.Name.Len(), marker.CategoryName.Len() ) <= AKRMapManager::MaxMarkerNameLength;
}

AKRMapManager* AKRMapManager::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mMapManager ); }

AKRMapManager* AKRMapManager::Get( const UObject* worldContext ) { return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mMapManager ); }

int32 AKRMapManager::FindFreeMarkerSlot() const
{
	const int32 Free = mMapMarkers.IndexOfByPredicate( []( const FMapMarker& marker ) { return !marker.IsValid(); } );
	return Free != INDEX_NONE ? Free : mMapMarkers.Num();
}

bool AKRMapManager::AddNewMapMarker( const FMapMarker& mapMarker, FMapMarker& out_NewMapMarker )
{
	if( mapMarker.IsValid() || !HasStorableValues( mapMarker ) || !CanAddNewMapMarker() )
	{
		return false;
	}
	out_NewMapMarker = mapMarker;
	out_NewMapMarker.MarkerID = static_cast<uint8>( FindFreeMarkerSlot() );
	out_NewMapMarker.AddedAsNew = true;
	AddIndexedMapMarker( out_NewMapMarker );
	SyncMapMarkerAdded( out_NewMapMarker );
	return true;
}

void AKRMapManager::SyncMapMarkerAdded( const FMapMarker& mapMarker )
{
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		AKRPlayerController* const Controller = Cast<AKRPlayerController>( It->Get() );
		if( Controller && !HasAuthority() )
		{
			Controller->Server_AddMapMarker( mapMarker );
			return;
		}
		if( Controller && !Controller->IsLocalController() )
		{
			Controller->Client_OnMapMarkerAdded( mapMarker );
		}
	}
}

bool AKRMapManager::AddIndexedMapMarker( const FMapMarker& mapMarker )
{
	const int32 Slot = mapMarker.MarkerID;
	if( !mapMarker.IsValid() || Slot >= mMaxNumMapMarkers || !HasStorableValues( mapMarker ) )
	{
		return false;
	}
	mMapMarkers.SetNum( FMath::Max( mMapMarkers.Num(), Slot + 1 ) );
	mMapMarkers[ Slot ] = mapMarker;
	return true;
}

bool AKRMapManager::RemoveMapMarkerOnIndex( int32 index )
{
	if( !mMapMarkers.IsValidIndex( index ) )
	{
		return false;
	}
	mMapMarkers[ index ].MarkerID = FMapMarker::InvalidID;
	return true;
}

void AKRMapManager::RequestMapMarkerData( AKRPlayerController* playerController ) { mMapMarkerRequests.AddUnique( playerController ); }

void AKRMapManager::RequestFogOfWarData( AKRPlayerController* playerController ) { mFogOfWarRequests.AddUnique( playerController ); }

void AKRMapManager::SyncMapMarkerChanges( const TArray<FMapMarker>& mapMarkers )
{
	for( const FMapMarker& Marker : mapMarkers )
	{
		if( !HasAuthority() && Marker.MarkerID >= mMapMarkers.Num() )
		{
			AddIndexedMapMarker( Marker );
		}
	}
}

void AKRMapManager::OnSetHighLightMarker( AKRPlayerState* playerState, UKRActorRepresentation* representation )
{
	mHighlights.Add( playerState, { representation, INDEX_NONE } );
}

void AKRMapManager::OnSetHighLightMarker( AKRPlayerState* playerState, int32 markerID ) { mHighlights.Add( playerState, { nullptr, markerID } ); }

UKRActorRepresentation* AKRMapManager::GetHighlightedRepresentation( AKRPlayerState* playerState ) const
{
	return mHighlights.FindRef( playerState ).Representation.Get();
}

int32 AKRMapManager::GetHighlightedMarkerID( AKRPlayerState* playerState ) const { return mHighlights.FindRef( playerState ).MarkerID; }

/*
 * Tells registered objects when they come near a player's pawn and when no pawn is near any
 * longer. Every object has an element in an octree and a map entry with that element's id, a hit
 * count and a state, and both are added and removed together. An update searches a box around each
 * pawn, but only if a pawn is new or has moved far enough, or an object was added. The search
 * leaves hit counts that the loss pass reads and the gain pass sets back to 0, so the steps must
 * keep their order.
 */
#include "Rendering/KRSignificanceManager.h"

#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Rendering/KRSignificanceEvents.h"

namespace
{
	/** Half the edge of the box around a pawn within which objects have net significance. */
	constexpr double NetQueryExtent = 5000.0;
	/** A pawn that has moved further than this since the last search causes a new one. */
	constexpr float NetRequeryDistance = 2500.f;
}

void UKRSignificanceManager::FOctreeSemantics::SetElementId( const FOctreeElement& element, FOctreeElementId2 id )
{
	// The octree calls this for a new element and also for one that it moves to another slot, so
	// the entry must be in the map before AddElement runs.
	element.Manager->mServerSideSignificanceMap.FindChecked( element.Object ).ElementId = id;
}

void UKRSignificanceManager::AddObjectToSignificanceOctTree( UObject* object )
{
	if( !object )
	{
		return;
	}

	// An object that is added again gets its new bounds and keeps its state.
	FOctreeMember& Member = mServerSideSignificanceMap.FindOrAdd( object );
	if( Member.ElementId.IsValidId() )
	{
		// The old element must go first, since AddElement overwrites the id that is needed to
		// remove it.
		mServerSignificanceOctree.RemoveElement( Member.ElementId );
	}
	Member.Data.Object = object;

	const USceneComponent* Component = Cast<USceneComponent>( object );
	const FBoxCenterAndExtent Bounds = Component ? FBoxCenterAndExtent( Component->Bounds ) : FBoxCenterAndExtent( FVector::ZeroVector, FVector::ZeroVector );
	mServerSignificanceOctree.AddElement( { object, Bounds, this } );
	// Makes the next update search even if no pawn has moved; without pawns the flag waits until
	// there is one.
	mHasNewOctreeMembers = true;
}

void UKRSignificanceManager::RemoveObjectFromSignificanceOctTree( UObject* object )
{
	if( object )
	{
		mSignificantSet.Remove( object );
		RemoveOctreeMember( object );
	}
}

void UKRSignificanceManager::RemoveOctreeMember( FObjectKey object )
{
	if( const FOctreeMember* Member = mServerSideSignificanceMap.Find( object ) )
	{
		// The element goes before the entry, because its id is read from that entry.
		mServerSignificanceOctree.RemoveElement( Member->ElementId );
		mServerSideSignificanceMap.Remove( object );
	}
}

void UKRSignificanceManager::UpdateNetSignificance()
{
	if( RefreshPawnLocations() )
	{
		// Both lists are complete before the first event, because its handler may add and remove objects.
		FindObjectsNearPawns();
		CollectObjectsNotFound();
		ReportNetGains();
		ReportNetLosses();
	}
}

bool UKRSignificanceManager::RefreshPawnLocations()
{
	for( auto It = mPawnToLocationMap.CreateIterator(); It; ++It )
	{
		if( !It.Key().IsValid() )
		{
			It.RemoveCurrent();
		}
	}

	bool NeedsQuery = false;
	mPlayerPawns.Reset();
	for( FConstPlayerControllerIterator It = GetWorld()->GetPlayerControllerIterator(); It; ++It )
	{
		const APlayerController* Controller = It->Get();
		if( !Controller || !Controller->Player || !IsValid( Controller->GetPawn() ) )
		{
			continue;
		}
		APawn* Pawn = Controller->GetPawn();
		mPlayerPawns.Add( Pawn );

		FKRPawnLocationData& Data = mPawnToLocationMap.FindOrAdd( Pawn );
		Data.CurrentLocation = Pawn->GetActorLocation();
		const float MovedSquared = static_cast<float>( FVector::DistSquared( Data.CurrentLocation, Data.LastQueryLocation ) );
		// The old box still reaches 2500 beyond a pawn that has moved just under 2500, so a search
		// is due well before the pawn gets to its edge. A new pawn has no last location yet and
		// searches at once.
		NeedsQuery |= !Data.HasQueried || MovedSquared > FMath::Square( NetRequeryDistance );
	}
	return NeedsQuery || ( mHasNewOctreeMembers && !mPlayerPawns.IsEmpty() );
}

void UKRSignificanceManager::FindObjectsNearPawns()
{
	mFoundObjects.Reset();
	// Cleared before the events, so an object that a handler adds still causes the next search.
	mHasNewOctreeMembers = false;
	for( const TWeakObjectPtr<APawn>& Pawn : mPlayerPawns )
	{
		FKRPawnLocationData& Data = mPawnToLocationMap.FindChecked( Pawn );
		Data.LastQueryLocation = Data.CurrentLocation;
		Data.HasQueried = true;

		mServerSignificanceOctree.FindElementsWithBoundsTest( FBoxCenterAndExtent( Data.CurrentLocation, FVector( NetQueryExtent ) ),
			[ this ]( const FOctreeElement& element )
			{
				// Counts the pawns near the object; one that lies within two boxes has 2 hits but
				// is listed once.
				if( ++mServerSideSignificanceMap.FindChecked( element.Object ).Data.QueryHits == 1 )
				{
					mFoundObjects.Add( element.Object );
				}
			} );
	}
}

void UKRSignificanceManager::CollectObjectsNotFound()
{
	mLostObjects.Reset();
	for( auto It = mSignificantSet.CreateIterator(); It; ++It )
	{
		UObject* Object = *It;
		FOctreeMember* Member = mServerSideSignificanceMap.Find( Object );
		if( !IsValid( Object ) || !Member || Member->Data.QueryHits == 0 )
		{
			if( Member )
			{
				Member->Data.SignificanceState = FServerSideSignificanceData::Lost;
			}
			mLostObjects.Add( Object );
			It.RemoveCurrent();
		}
	}
}

void UKRSignificanceManager::ReportNetGains()
{
	for( int32 Index = 0; Index < mFoundObjects.Num(); ++Index )
	{
		FOctreeMember* Member = mServerSideSignificanceMap.Find( mFoundObjects[ Index ] );
		UObject* Object = Member ? Member->Data.Object.Get() : nullptr;
		if( !Object )
		{
			RemoveOctreeMember( mFoundObjects[ Index ] ); // It was destroyed without being removed, or an earlier handler has removed it.
			continue;
		}

		// All writes through Member come before the event, because its handler may change the map
		// and leave the pointer dangling.
		Member->Data.QueryHits = 0;
		if( Member->Data.SignificanceState != FServerSideSignificanceData::Significant )
		{
			Member->Data.SignificanceState = FServerSideSignificanceData::Significant;
			mSignificantSet.Add( Object );
			if( ReceivesSignificanceEvents( Object ) )
			{
				IKRSignificanceInterface::Execute_GainedNetSignificance( Object );
			}
		}
	}
}

void UKRSignificanceManager::ReportNetLosses()
{
	for( int32 Index = 0; Index < mLostObjects.Num(); ++Index )
	{
		if( UObject* Object = mLostObjects[ Index ].ResolveObjectPtr(); ReceivesSignificanceEvents( Object ) )
		{
			IKRSignificanceInterface::Execute_LostNetSignificance( Object );
		}
	}
}

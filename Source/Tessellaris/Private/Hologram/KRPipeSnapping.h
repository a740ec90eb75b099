#pragma once

#include "Buildables/KRBuildable.h"
#include "Buildables/KRConnectionSearch.h"
#include "Hologram/HologramHelpers.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Settings/KRGameUserSettings.h"

/** What the holograms of pipes, supports, parts and attachments share when they snap to a pipe connection. */
namespace KRPipeSnapping
{
	/** How far from the aim a connection is looked for. */
	inline constexpr float SearchRadius = 300.f;

	using KRConnectionSearch::GetLeaveDirection;
	using KRConnectionSearch::IsSnapOnly;

	/** Returns whether a hologram's own connection can still be joined to the other: that is of its kind, is free, and its building is not going away. */
	inline bool IsAvailableTo( const UKRPipeConnectionComponentBase* own, const UKRPipeConnectionComponentBase* other )
	{
		const AKRBuildable* const Owner = IsValid( other ) ? Cast<AKRBuildable>( other->GetOwner() ) : nullptr;
		return IsValid( Owner ) && !Owner->GetIsDismantled() && !other->IsConnected() && own && own->CanSnapTo( other );
	}

	/** Works like IsAvailableTo, for a hologram that has been moved to the other connection: it must also be within reach. */
	inline bool CanLink( const UKRPipeConnectionComponentBase* own, const UKRPipeConnectionComponentBase* other )
	{
		return IsAvailableTo( own, other ) && FHologramHelpers::IsWithinLinkReach( *own, other );
	}

	/**
	 * On the server, takes the connection that has reached the support at which the client has aimed, in place of its snap point. Returns false if a connection is
	 * in the way that cannot be joined.
	 */
	inline bool TakeNewNeighbour( const UKRPipeConnectionComponentBase& own, TObjectPtr<UKRPipeConnectionComponentBase>& snapped )
	{
		return KRConnectionSearch::TakeNewNeighbour( own, snapped, &UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection );
	}

	/** Returns the snap point of a support, or null for any other building. */
	inline UKRPipeConnectionComponentBase* FindSnapPoint( const AActor& building )
	{
		const TInlineComponentArray<UKRPipeConnectionComponentBase*> Connections( &building );
		UKRPipeConnectionComponentBase* const* const SnapPoint = Connections.FindByPredicate(
			[]( const UKRPipeConnectionComponentBase* connection ) { return IsSnapOnly( connection ); } );
		return SnapPoint ? *SnapPoint : nullptr;
	}

	/** Moves a hologram so that one of its connections, which is attached to its root, gets the transform. */
	inline void MoveConnectionTo( AActor& hologram, const USceneComponent& connection, const FTransform& transform )
	{
		hologram.SetActorTransform( connection.GetRelativeTransform().Inverse() * transform );
	}

	inline bool IsOptionSet( const TCHAR* name )
	{
		const UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings();
		return Settings && Settings->GetBoolOptionValue( name );
	}

	/** Returns whether the player wants the aim to tilt a support only while he holds the guideline input. */
	inline bool WantsTiltOnlyWhileSnapping() { return IsOptionSet( TEXT( "KR.OnlySetVerticalPoleRotationWhileHoldingSnap" ) ); }
}

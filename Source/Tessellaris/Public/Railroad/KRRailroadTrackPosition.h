#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRRailroadTrackPosition.generated.h"

class AKRBuildableRailroadTrack;
class UKRRailroadTrackConnectionComponent;
class UPackageMap;

/**
 * A point on a railroad track, with a facing.
 *
 * A position is valid as long as its track exists; without one, all queries return zero or null. Offset and Forward are never checked.
 */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FRailroadTrackPosition
{
	GENERATED_BODY()

	FRailroadTrackPosition() = default;
	FRailroadTrackPosition( AKRBuildableRailroadTrack* track, float offset, float forward )
		: Track( track )
		, Offset( offset )
		, Forward( forward )
	{}

	/** A position without a track. */
	static const FRailroadTrackPosition InvalidTrackPosition;

	bool IsValid() const { return Track.IsValid(); }
	AKRBuildableRailroadTrack* GetTrack() const { return Track.Get(); }

	/** Returns the distance to the end of the track that lies behind the position. */
	float GetForwardOffset() const;
	/** Returns the distance to the end of the track that lies ahead of the position. */
	float GetReverseOffset() const;

	/** Return the connection at the end of the track that lies ahead of the position, and at the one behind it. */
	UKRRailroadTrackConnectionComponent* GetForwardConnection() const { return GetConnectionTowards( Forward ); }
	UKRRailroadTrackConnectionComponent* GetReverseConnection() const { return GetConnectionTowards( -Forward ); }

	/** Return the track that a train would enter next when it leaves this one ahead or behind, as the switches are set now. */
	AKRBuildableRailroadTrack* GetForwardTrack() const;
	AKRBuildableRailroadTrack* GetReverseTrack() const;

	/** Gives the point and the direction that the position faces. */
	void GetWorldLocationAndDirection( FVector& out_location, FVector& out_direction ) const;

	bool Serialize( FArchive& ar );
	bool NetSerialize( FArchive& ar, UPackageMap* map, bool& out_success );

	UPROPERTY()
	TWeakObjectPtr<AKRBuildableRailroadTrack> Track;

	/** The distance along the track's spline. */
	UPROPERTY()
	float Offset = 0.f;

	/** 1 faces towards the end of the spline and -1 towards its start; 0 without a track. */
	UPROPERTY()
	float Forward = 0.f;

private:
	void SerializeMembers( FArchive& ar );

	/** Returns the connection at the end of the spline if the direction is positive, and at its start if it is negative. */
	UKRRailroadTrackConnectionComponent* GetConnectionTowards( float direction ) const;
};

template<> struct TStructOpsTypeTraits<FRailroadTrackPosition> : public TStructOpsTypeTraitsBase2<FRailroadTrackPosition>
{
	enum
	{
		WithSerializer = true,
		WithNetSerializer = true,
	};
};

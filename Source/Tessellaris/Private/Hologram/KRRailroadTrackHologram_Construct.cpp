/*
 * Checks a new piece of railroad track, verifies what a construct message says about it, and hands
 * it over to the finished building. Its two ends have the indices 0 and 1, which select the
 * hologram's own connection, the one it is snapped to, the additional ones that meet there and the
 * switch lever. The placement checks walk the spline component, while the building receives the
 * spline points. A track that is part of a platform skips the checks for branches and shape, and
 * is not snapped again after a message.
 */
#include "Hologram/KRRailroadSwitchControlHologram.h"
#include "Hologram/KRRailroadTrackHologram.h"
#include "Hologram/KRTrackDisqualifiers.h"
#include "Hologram/KRTrackEnds.h"

// --- Checks and cost ---

int32 AKRRailroadTrackHologram::GetBaseCostMultiplier() const
{
	return AKRBuildable::GetCostMultiplierForLength( mSplineComponent->GetSplineLength(), mMeshLength );
}

// Snapped tracks touch the new one where they meet, so their owners must not count as obstacles.
// Both ends may be snapped to the same actor, which AddUnique then lists once. The list of snapped
// connections must hold no null, because each entry is dereferenced.
void AKRRailroadTrackHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	for( const UKRRailroadTrackConnectionComponent* const Connection : GetSnappedConnectionComponents() )
	{
		out_ignoredActors.AddUnique( Connection->GetOwner() );
	}
}

void AKRRailroadTrackHologram::CheckBlueprintCommingling()
{
	Super::CheckBlueprintCommingling();
	CheckEndsForCommingling( mConnectionComponents, mSnappedConnectionComponents, IsPastFirstStep() );
}

// Adds the reasons why the given end cannot join the connections it is snapped to. A free end has
// nothing to check.
void AKRRailroadTrackHologram::CheckRoomForBranch( int32 end )
{
	constexpr int32 MaxBranches = 3;

	const UKRRailroadTrackConnectionComponent* const Snapped = GetSnappedConnection( end );
	if( !Snapped )
	{
		return;
	}

	// Where several ends meet, the new track's own end becomes a switch, and each of those that leads on already would become one too.
	const TArray<TWeakObjectPtr<UKRRailroadTrackConnectionComponent>>& Additional = mSnappedAdditionalConnectionComponents[ end ].Connections;
	const bool IsAnyJoined = Snapped->IsConnected()
		|| Additional.ContainsByPredicate( []( const auto& other ) { return KRTrackEnds::IsStanding( other.Get() ) && other->IsConnected(); } );
	if( Snapped->IsTrailingSwitch() || ( IsAnyJoined && !Additional.IsEmpty() ) )
	{
		AddConstructDisqualifier( UKRCDInvalidDoubleSwitch::StaticClass() );
	}
	// The snapped connection comes on top of the additional ones, so three additional ones would
	// give the new end four branches. Likewise, a snapped connection that already leads to three
	// others cannot take this track as its fourth.
	if( Snapped->GetNumConnections() >= MaxBranches || Additional.Num() >= MaxBranches )
	{
		AddConstructDisqualifier( UKRCDTooManySwitchPositions::StaticClass() );
	}
}

void AKRRailroadTrackHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	if( IsPartOfPlatform() )
	{
		return;
	}
	// End 0 is checked from the first step on. End 1 and the shape of the track are checked only
	// once the first step is past.
	CheckRoomForBranch( 0 );
	if( !IsPastFirstStep() )
	{
		return;
	}
	CheckRoomForBranch( 1 );

	const float Length = mSplineComponent->GetSplineLength();
	// The number of points is tested first, because the index would be out of range on an empty
	// list. The tests form one chain, so a track gets at most one reason about its shape, the
	// first that applies.
	if( mSplineData.Num() != 2 || !mSplineData[ 0 ].Location.IsNearlyZero() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() ); // Only a forged message has such a track.
	}
	else if( Length < mMinLength )
	{
		AddConstructDisqualifier( UKRCDTrackTooShort::StaticClass() );
	}
	else if( Length > mMaxLength )
	{
		AddConstructDisqualifier( UKRCDTrackTooLong::StaticClass() );
	}
	else if( !ValidateCurvature() )
	{
		AddConstructDisqualifier( UKRCDTrackTrunToSharp::StaticClass() );
	}
	else if( !ValidateGrade() )
	{
		AddConstructDisqualifier( UKRCDTrackTooSteep::StaticClass() );
	}
}

// Compares the headings at evenly spaced points of the spline. On an arc, the angle between two
// headings in radians times the radius is the distance travelled, so a turn is too sharp if its
// angle times the least radius exceeds the step. With a step of 600 and a least radius of 1200,
// headings may differ by up to 0.5 radians. Headings are flattened, so slopes do not count as
// bends.
bool AKRRailroadTrackHologram::ValidateCurvature() const
{
	const float Length = mSplineComponent->GetSplineLength();
	// Steps are about half a mesh long and divide the track evenly. With a mesh length of 800, a
	// track of 1100 gets round( 2.75 ) = 3 steps of about 367. A track shorter than a quarter of a
	// mesh gets none and passes, and Max keeps the division from meeting zero.
	const int32 NumSteps = FMath::RoundToInt32( Length / ( 0.5f * mMeshLength ) );
	const float Step = Length / FMath::Max( NumSteps, 1 );
	const auto GetHeading = [ this, Step ]( int32 index )
	{ return mSplineComponent->GetTangentAtDistanceAlongSpline( index * Step, ESplineCoordinateSpace::Local ).GetSafeNormal2D(); };

	FVector Before = GetHeading( 0 );
	for( int32 Index = 1; Index <= NumSteps; ++Index )
	{
		const FVector After = GetHeading( Index );
		// Rounding can push the dot product of two unit vectors slightly past 1, so it is clamped
		// to the range of the arc cosine.
		if( FMath::Acos( FMath::Clamp( Before | After, -1.0, 1.0 ) ) * mMinBendRadius > Step )
		{
			return false;
		}
		Before = After;
	}
	return true;
}

// Looks at the start, the middle and the end of the track. The Z of a unit vector is the sine of
// its slope angle, so the limit is turned into a sine once. With 30 degrees, the limit is 0.5. Abs
// makes it hold uphill and downhill alike.
bool AKRRailroadTrackHologram::ValidateGrade() const
{
	const float Length = mSplineComponent->GetSplineLength();
	const float MaxRise = FMath::Sin( FMath::DegreesToRadians( mMaxGrade ) );
	for( const float Distance : { 0.f, Length * 0.5f, Length } )
	{
		const FVector Direction = mSplineComponent->GetTangentAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::Local ).GetSafeNormal();
		if( FMath::Abs( Direction.Z ) > MaxRise )
		{
			return false;
		}
	}
	return true;
}

// --- The construct message ---

void AKRRailroadTrackHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	LimitHugeSpline( mMaxLength );
	mConstructionRotation = FRotator::ZeroRotator;

	// The message may have added or replaced children.
	FindSwitchControls();
}

void AKRRailroadTrackHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	mIsPlacedByMessage = true;
	if( IsPartOfPlatform() )
	{
		return; // The platform lays its track after this.
	}

	UpdateClearanceData();
	for( const int32 End : { 0, 1 } )
	{
		// Two players may have continued the same track at once, and a client could name any connection of the world.
		const bool WasSnapped = mSnappedConnectionComponents[ End ] != nullptr;
		// WasSnapped has to be read before this call, which may change the snapped connection. An
		// end that the message had snapped must find a connection again, while an end that was
		// free may stay free.
		SnapFixedEnd( End, -mConnectionComponents[ End ]->GetForwardVector() );
		if( WasSnapped && !mSnappedConnectionComponents[ End ] )
		{
			AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		}
		TryPlaceSwitchControl( End );
	}
}

// --- Construction ---

void AKRRailroadTrackHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	AKRBuildableRailroadTrack& Track = *CastChecked<AKRBuildableRailroadTrack>( inBuildable );
	*Track.GetMutableSplinePointData() = mSplineData;
	Track.SetIsOwnedByPlatform( IsPartOfPlatform() );
}

void AKRRailroadTrackHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	AKRBuildableRailroadTrack& Track = *CastChecked<AKRBuildableRailroadTrack>( inBuildable );
	// The connections are set up before the loop fetches and joins them.
	Track.SetupConnections();
	for( const int32 End : { 0, 1 } )
	{
		UKRRailroadTrackConnectionComponent* const Connection = Track.GetConnection( End );
		Connection->AddConnection( GetSnappedConnection( End ) );
		for( const TWeakObjectPtr<UKRRailroadTrackConnectionComponent>& Other : mSnappedAdditionalConnectionComponents[ End ].Connections )
		{
			// The additional connections are weak and may be gone by now. Like the snapped
			// connection above, they can end up as null here, so AddConnection has to accept null.
			Connection->AddConnection( KRTrackEnds::IsStanding( Other.Get() ) ? Other.Get() : nullptr );
		}

		// The lever is built after the track, and could not stay with a connection of the hologram.
		AKRRailroadSwitchControlHologram* const Lever = mSwitchControls[ End ];
		// A lever that already belongs to a connection other than the hologram's keeps its place.
		if( IsValid( Lever ) && Lever->GetControlledConnection() == mConnectionComponents[ End ] )
		{
			Lever->SetHologramLocationAndRotationFromConnection( Connection );
		}
	}
}

/*
 * Places a train platform, draws it to the free end of another platform and keeps a child hologram
 * for its track. Aiming at a platform snaps through TrySnapToActor, while free placement searches
 * around both ends; each way leads to SnapToConnection, which lines up the ends and has the track
 * laid again. FindNeighbours fills mConnectedPlatformComponents, with a tolerance that depends on
 * the stage: wide to attract, tight to confirm. It runs again before building, and
 * ConfigureComponents then joins the connections it found.
 */
#include "Hologram/KRTrainPlatformHologram.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableTrainPlatform.h"
#include "Buildables/KRConnectionSearch.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRRailroadTrackHologram.h"
#include "Hologram/KRTrackDisqualifiers.h"
#include "Net/UnrealNetwork.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainPlatformConnection.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainPlatformHologram )

namespace
{
	// The track child is spawned, permitted and found again under this one name.
	const FName PlatformTrackName( TEXT( "Track" ) );

	/** How far the free end of another platform may lie from one of the hologram's ends to attract it. */
	constexpr float PlatformSnapDistance = 700.f;

	/** Platforms whose ends lie further apart are no neighbours, because their tracks would not be joined either. */
	constexpr float PlatformJoinDistance = 25.f;

	// An end counts as free when its platform stands and nothing is connected to it, so the ends
	// of holograms attract nothing.
	bool IsFreePlatformEnd( const UKRTrainPlatformConnection* connection )
	{
		return IsValid( connection ) && FHologramHelpers::IsStanding( connection->GetOwner() ) && !connection->IsConnected();
	}

	/** Returns whichever of two connections is usable, or the one that is nearer to a location. Of two as near, the second wins. */
	UKRTrainPlatformConnection* ChoosePlatformEnd( UKRTrainPlatformConnection* first, UKRTrainPlatformConnection* second, const FVector& location )
	{
		// If neither is usable, the result is null, which callers take as nothing to snap to.
		if( !first || !second )
		{
			return first ? first : second;
		}
		const float FirstDistance = static_cast<float>( FVector::DistSquared( first->GetComponentLocation(), location ) );
		const float SecondDistance = static_cast<float>( FVector::DistSquared( second->GetComponentLocation(), location ) );
		return FirstDistance < SecondDistance ? first : second;
	}
}

// --- Set-up ---

void AKRTrainPlatformHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRTrainPlatformHologram, mRailroadTrackHologram );
}

void AKRTrainPlatformHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableTrainPlatform::StaticClass() );

	const TInlineComponentArray<UKRTrainPlatformConnection*> Connections( this );
	// The rest of the class addresses the ends as sides 0 and 1, without testing for a missing
	// one.
	checkf( Connections.Num() == 2, TEXT( "The platform %s must have exactly two platform connections." ), *mBuildClass->GetName() );
	mPlatformConnectionComponents[ 0 ] = Connections[ 0 ];
	mPlatformConnectionComponents[ 1 ] = Connections[ 1 ];
}

USceneComponent* AKRTrainPlatformHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	// Platform connections are copied onto the hologram, because snapping and track laying need
	// the world locations of its own ends.
	UKRTrainPlatformConnection* const Template = Cast<UKRTrainPlatformConnection>( componentTemplate );
	if( !Template )
	{
		return Super::SetupComponent( attachParent, componentTemplate, componentName, attachSocketName );
	}
	UKRTrainPlatformConnection* const Connection = DuplicateComponent( attachParent, Template, componentName );
	Connection->SetupAttachment( attachParent, attachSocketName );
	Connection->RegisterComponent();
	return Connection;
}

void AKRTrainPlatformHologram::SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator )
{
	Super::SpawnChildren( hologramOwner, spawnLocation, hologramInstigator );
	// This may end up null, which is why the track is tested before each use.
	mRailroadTrackHologram = Cast<AKRRailroadTrackHologram>(
		SpawnChildHologramFromRecipe( this, PlatformTrackName, mRailroadTrackRecipe, hologramOwner, spawnLocation ) );
}

TSubclassOf<AKRHologram> AKRTrainPlatformHologram::GetAllowedChildClass( FName childName ) const
{
	return childName == PlatformTrackName ? AKRRailroadTrackHologram::StaticClass() : nullptr;
}

// --- Placement ---

UKRTrainPlatformConnection* AKRTrainPlatformHologram::FindOverlappingConnectionComponent( const FVector& location, float snapDistance ) const
{
	// The radius only gathers candidates; snapDistance decides which of them are close enough.
	constexpr float SearchRadius = 700.f;

	KRConnectionSearch::TNearest<UKRTrainPlatformConnection> Nearest;
	// The limit serves as the first distance to beat. With 25 it is 625, so an end 30 away, at
	// 900, is not taken.
	Nearest.DistanceSquared = FMath::Square( snapDistance );
	for( UKRTrainPlatformConnection* const Candidate : KRConnectionSearch::GetOverlappedConnections<UKRTrainPlatformConnection>(
			 KRConnectionSearch::FindOverlaps( GetWorld(), location, SearchRadius, 0.f ), true ) )
	{
		if( IsFreePlatformEnd( Candidate ) )
		{
			Nearest.Offer( Candidate, static_cast<float>( FVector::DistSquared( Candidate->GetComponentLocation(), location ) ) );
		}
	}
	return Nearest.Connection;
}

void AKRTrainPlatformHologram::FindNeighbours( float snapDistance )
{
	for( const int32 Side : { 0, 1 } )
	{
		// Each search replaces the earlier result for its side, so no neighbour survives from a
		// former place or a wider tolerance.
		mConnectedPlatformComponents[ Side ] = FindOverlappingConnectionComponent(
			mPlatformConnectionComponents[ Side ]->GetComponentLocation(), snapDistance );
	}
}

// Next to another platform only half turns make sense, since any other angle would break the line
// of the tracks.
int32 AKRTrainPlatformHologram::GetRotationStep() const { return Cast<AKRBuildableTrainPlatform>( mSnappedBuilding ) ? 180 : Super::GetRotationStep(); }

bool AKRTrainPlatformHologram::TrySnapToActor( const FHitResult& hitResult )
{
	const AKRBuildableTrainPlatform* const Platform = Cast<AKRBuildableTrainPlatform>( hitResult.GetActor() );
	if( !Platform )
	{
		return false;
	}
	// Taken ends are passed on as null. ChoosePlatformEnd then picks the remaining end even when
	// the player aims at the taken one, and with both taken the snap fails.
	const auto GetIfFree = [ Platform ]( int32 side )
	{
		UKRTrainPlatformConnection* const Connection = Platform->GetPlatformConnections()[ side ];
		return IsFreePlatformEnd( Connection ) ? Connection : nullptr;
	};
	const UKRTrainPlatformConnection* const Target = ChoosePlatformEnd( GetIfFree( 0 ), GetIfFree( 1 ), hitResult.Location );
	if( Target )
	{
		SnapToConnection( *Target );
	}
	return Target != nullptr;
}

void AKRTrainPlatformHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	Super::SetHologramLocationAndRotation( hitResult );
	// The base has already placed the platform, so the search starts from where its ends lie now.
	// If both ends find a partner, the one nearer to the aimed point wins.
	FindNeighbours( PlatformSnapDistance );
	if( const UKRTrainPlatformConnection* const Target = ChoosePlatformEnd(
			mConnectedPlatformComponents[ 0 ], mConnectedPlatformComponents[ 1 ], hitResult.Location ) )
	{
		SnapToConnection( *Target );
	}
}

void AKRTrainPlatformHologram::SnapToConnection( const UKRTrainPlatformConnection& connection )
{
	const AActor& Neighbour = *connection.GetOwner();
	// GetRotationStep and IsOrientationReversed depend on this, so it is set before the scroll
	// rotation is applied.
	mSnappedBuilding = CastChecked<AKRBuildable>( connection.GetOwner() );

	// The platform is the mirror image of its neighbour, but may be longer or shorter.
	FRotator Rotation = ( Neighbour.GetActorQuat() * FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ).Quaternion() ).Rotator();
	// Doubling the offset of the neighbour's end gives the centre of an equally long platform
	// beyond it. With the end at 800, the first guess is 1600.
	FVector Location = Neighbour.GetActorTransform().TransformPosition( connection.GetRelativeLocation() * 2.0 );
	// The platform has to be moved first, because the choice of its nearer end compares world
	// locations.
	SetActorLocationAndRotation( Location, Rotation );
	const UKRTrainPlatformConnection* const OwnEnd = ChoosePlatformEnd(
		mPlatformConnectionComponents[ 0 ], mPlatformConnectionComponents[ 1 ], connection.GetComponentLocation() );
	// This corrects for a different length. If the own ends lie 400 from the centre, the guess at
	// 1600 puts the near end at 1200; the shift of 800 - 1200 = -400 moves the centre to 1200, and
	// the ends meet at 800.
	Location += connection.GetComponentLocation() - OwnEnd->GetComponentLocation();

	AdjustForGround( Location, Rotation );
	SetActorLocationAndRotation( Location, Rotation );
	// The track hangs on the final place of the ends, so it follows after the last move.
	OnHologramTransformUpdated();
}

bool AKRTrainPlatformHologram::IsOrientationReversed() const
{
	constexpr double SameWayCosine = 0.7;
	const AKRBuildableTrainPlatform* const Neighbour = Cast<AKRBuildableTrainPlatform>( mSnappedBuilding );
	// Keeps the direction the same along a row of platforms. Facing the same way, the cosine is 1
	// and the neighbour's flag is taken over; facing it, the cosine is -1 and the flag is
	// inverted. A reversed neighbour seen head-on therefore gives false. Without a neighbour the
	// result is false too.
	return Neighbour && ( ( GetActorForwardVector() | Neighbour->GetActorForwardVector() ) < SameWayCosine ) != Neighbour->IsOrientationReversed();
}

void AKRTrainPlatformHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	constexpr float SamePlaceTolerance = 1.f;
	Super::PostHologramPlacement( hitResult );
	// Ends up to 700 away may have been found as attraction. Only those within 1 of an own end
	// still count as neighbours now.
	FindNeighbours( SamePlaceTolerance );
	CheckNeighbours();
}

void AKRTrainPlatformHologram::CheckNeighbours()
{
	// One neighbour at either end satisfies the requirement.
	if( mRequireSnapToPlatform && !mConnectedPlatformComponents[ 0 ] && !mConnectedPlatformComponents[ 1 ] )
	{
		AddConstructDisqualifier( UKRCDMustAttachToTrainPlatform::StaticClass() );
	}
}

void AKRTrainPlatformHologram::OnHologramTransformUpdated()
{
	LayRailroadTrack();
	Super::OnHologramTransformUpdated();
}

void AKRTrainPlatformHologram::LayRailroadTrack()
{
	// The ends are stored in BeginPlay, both together, so testing the first covers the second.
	// Updates before that leave the track alone.
	if( IsValid( mRailroadTrackHologram ) && mPlatformConnectionComponents[ 0 ] )
	{
		mRailroadTrackHologram->SetLocationAndRotationFromPlatformConnections( mPlatformConnectionComponents[ 0 ], mPlatformConnectionComponents[ 1 ] );
	}
}

void AKRTrainPlatformHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	if( IsValid( mRailroadTrackHologram ) )
	{
		// Tracks that the platform's own track snaps to touch it by design, so they must not count
		// as obstacles. AddUnique covers one track that meets both ends.
		for( const UKRRailroadTrackConnectionComponent* const Connection : mRailroadTrackHologram->GetSnappedConnectionComponents() )
		{
			out_ignoredActors.AddUnique( Connection->GetOwner() );
		}
	}
}

// --- The construct message ---

void AKRTrainPlatformHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();

	// The message may have replaced the child.
	mRailroadTrackHologram = Cast<AKRRailroadTrackHologram>( FindChildHologramByName( PlatformTrackName ) );
}

void AKRTrainPlatformHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();

	// A platform is never without its track. Nothing is left of the place that the message gives for it, nor of the neighbours that it names.
	if( IsValid( mRailroadTrackHologram ) )
	{
		mRailroadTrackHologram->SetDisabled( false );
	}
	// The track is derived from the platform's own ends again, and the neighbours are looked up on
	// the spot before the snap requirement is tested.
	LayRailroadTrack();
	FindNeighbours( PlatformJoinDistance );
	CheckNeighbours();
}

// --- Construction ---

void AKRTrainPlatformHologram::PreConfigureActor( AKRBuildable* inBuildable )
{
	Super::PreConfigureActor( inBuildable );
	// Another platform may have been built, joined or dismantled since placement, so the
	// neighbours are looked up once more before ConfigureComponents uses them.
	FindNeighbours( PlatformJoinDistance );
}

void AKRTrainPlatformHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	CastChecked<AKRBuildableTrainPlatform>( inBuildable )->SetOrientationReversed( IsOrientationReversed() );
}

void AKRTrainPlatformHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );
	const AKRBuildableTrainPlatform& Platform = *CastChecked<AKRBuildableTrainPlatform>( inBuildable );
	for( const int32 Side : { 0, 1 } )
	{
		UKRTrainPlatformConnection* const Neighbour = mConnectedPlatformComponents[ Side ];
		if( Neighbour )
		{
			// The link is made from both sides, so that each connection knows the other. Side 0 of
			// the hologram has to be side 0 of the building, or the wrong ends would be joined.
			Platform.GetPlatformConnections()[ Side ]->AttachToConnection( Neighbour );
			Neighbour->AttachToConnection( Platform.GetPlatformConnections()[ Side ] );
		}
	}
}

AActor* AKRTrainPlatformHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const Platform = Super::Construct( out_children, constructionID );
	for( AActor* const Child : out_children )
	{
		// The track is recognised by its class among the built children, and other children are
		// passed over.
		if( AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( Child ) )
		{
			CastChecked<AKRBuildableTrainPlatform>( Platform )->AssignRailroadTrack( Track );
		}
	}
	return Platform;
}

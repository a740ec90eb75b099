#include "Hologram/KRConveyorAttachmentHologram.h"

#include "Buildables/KRBuildableConveyorAttachment.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildablePoleBase.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRConnectionSearch.h"
#include "Engine/World.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRFactoryDisqualifiers.h"
#include "LandscapeProxy.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorAttachmentHologram )

const FName AKRConveyorAttachmentHologram::mInputConnection1( TEXT( "Input1" ) );
const FName AKRConveyorAttachmentHologram::mOutputConnection1( TEXT( "Output1" ) );

namespace AttachmentRules
{
	/** Within this distance of a free end, the hologram does not stand on the belt. */
	constexpr float FreeEndZone = 25.f;
	/** Within this distance of an end, the attachment stands between two conveyors and cuts neither. Where GetOffsetsWithinBelt keeps a piece of belt, the piece is this long. */
	constexpr float UncutZone = 50.f;

	constexpr double StackingDistance = 200.0;

	/** Free ends are looked for in a sphere a little above the aim. */
	constexpr double SearchHeight = 50.0;
	constexpr float SearchRadius = 110.f;

	/** A port of an upgrade may lie this far from the port that it replaces. */
	constexpr double MaxUpgradePortDistance = 100.0;
	/** A port that has snapped onto a free end lies no further from it than this. */
	constexpr double MaxSnappedPortGap = 10.0;
	/** Two ports face each other if the dot product of their forward vectors is below this. */
	constexpr double FacingDot = -0.9;

	/**
	 * Returns the free port of a conveyor that touches and faces this one, or null. A lift need not touch the port, since it stands in front of the port's
	 * clearance and reaches it by its bellow. With a room to move, this port may still go that far to and fro to touch the other.
	 */
	static UKRFactoryConnectionComponent* FindConveyorAt( const UKRFactoryConnectionComponent& port, const FVector& room = FVector::ZeroVector )
	{
		const FVector Location = port.GetComponentLocation();
		const FVector Clearance = port.GetForwardVector() * port.GetConnectorClearance();
		const auto Fits = [ & ]( const UKRFactoryConnectionComponent* other )
		{
			const FVector Reach = other->GetOwner()->IsA<AKRBuildableConveyorLift>() ? Clearance : FVector::ZeroVector;
			const FVector Met = FMath::ClosestPointOnSegment( other->GetComponentLocation(), Location - room, Location + room );
			return port.CanConnectTo( other ) && !other->IsConnected() && other->GetOwner()->IsA<AKRBuildableConveyorBase>()
				&& FHologramHelpers::IsStanding( other->GetOwner() )
				&& FMath::PointDistToSegment( other->GetComponentLocation(), Met, Met + Reach ) < MaxSnappedPortGap
				&& ( other->GetForwardVector() | port.GetForwardVector() ) < FacingDot;
		};
		const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps(
			port.GetWorld(), Location, port.GetConnectorClearance() + static_cast<float>( room.Size() ) );
		const TArray<UKRFactoryConnectionComponent*> Ports = KRConnectionSearch::GetOverlappedConnections<UKRFactoryConnectionComponent>( Overlaps, true );
		UKRFactoryConnectionComponent* const* const Found = Ports.FindByPredicate( Fits );
		return Found ? *Found : nullptr;
	}

	/** Returns whether a belt's end is linked to a building of a class. */
	template<class T> static bool LeadsTo( const UKRFactoryConnectionComponent& end )
	{
		const UKRFactoryConnectionComponent* const Partner = KRConnectionSearch::FindPartner( end );
		return Partner && Partner->GetOwner()->IsA<T>();
	}

	/** Returns the belt whose middle runs nearest to the location, within the distance, or null. If the belt ends right there, it only counts if it leads to another conveyor. */
	static AKRBuildableConveyorBelt* FindBeltThrough( const UWorld* world, const FVector& location, float maxDistance )
	{
		AKRBuildableConveyorBelt* const Belt = KRConnectionSearch::FindLineThrough<AKRBuildableConveyorBelt>( world, location, maxDistance );
		const auto IsOpenAt = [ &location ]( const UKRFactoryConnectionComponent* end )
		{ return FVector::Dist( end->GetComponentLocation(), location ) >= UncutZone || LeadsTo<AKRBuildableConveyorBase>( *end ); };
		return Belt && IsOpenAt( Belt->GetConnection0() ) && IsOpenAt( Belt->GetConnection1() ) ? Belt : nullptr;
	}

	static bool HasDirection( const UKRFactoryConnectionComponent& port )
	{
		return port.GetDirection() == EFactoryConnectionDirection::FCD_INPUT || port.GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT;
	}

	/** Returns the index of the port that suits the target and faces it best, or INDEX_NONE if there is none. */
	static int32 FindPortFacing( TConstArrayView<UKRFactoryConnectionComponent*> ports, const UKRFactoryConnectionComponent& target )
	{
		int32 Best = INDEX_NONE;
		double LowestDot = MAX_flt;
		for( int32 Index = 0; Index < ports.Num(); ++Index )
		{
			const UKRFactoryConnectionComponent& Port = *ports[ Index ];
			const bool Suits = !HasDirection( target ) || Port.GetDirection() == EFactoryConnectionDirection::FCD_ANY
				|| ( HasDirection( Port ) && Port.GetDirection() != target.GetDirection() );
			const double Dot = Port.GetForwardVector() | target.GetForwardVector();
			if( Suits && Dot < LowestDot )
			{
				Best = Index;
				LowestDot = Dot;
			}
		}
		return Best;
	}
}

AKRConveyorAttachmentHologram::AKRConveyorAttachmentHologram()
{
	mUseConveyorConnectionFrameMesh = false;
	mUseBuildClearanceOverlapSnapp = false;
	mCreateClearanceSnapMeshVisualization = false;
}

void AKRConveyorAttachmentHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRConveyorAttachmentHologram, mUpgradedConveyorAttachment );
	DOREPLIFETIME( AKRConveyorAttachmentHologram, mSnappedConveyor );
	DOREPLIFETIME( AKRConveyorAttachmentHologram, mSnappingConnectionIndex );
	DOREPLIFETIME( AKRConveyorAttachmentHologram, mSnappedConveyorOffset );
}

void AKRConveyorAttachmentHologram::BeginPlay()
{
	Super::BeginPlay();
	for( const UKRFactoryConnectionComponent* const Port : mCachedFactoryConnectionComponents )
	{
		mPortDirections.Add( Port->GetDirection() );
	}
	AddValidHitClass( AKRBuildableConveyorBelt::StaticClass() );
	AddValidHitClass( AKRBuildableConveyorAttachment::StaticClass() );
}

// --- Placement ---

bool AKRConveyorAttachmentHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	const AActor* const Actor = hitResult.GetActor();
	return Cast<AKRBuildableConveyorBelt>( Actor ) || Cast<AKRBuildableConveyorAttachment>( Actor ) || ( Actor && FindFreeConnection( hitResult ) )
		|| Super::IsValidHitResult( hitResult );
}

void AKRConveyorAttachmentHologram::PreHologramPlacement( const FHitResult& hitResult )
{
	Super::PreHologramPlacement( hitResult );

	// A locked hologram is not placed again. If it forgot its belt or the attachment that it replaces, it would be built inside them, unlinked.
	if( !IsHologramLocked() )
	{
		mUpgradedConveyorAttachment = nullptr;
		ClearSnappedConveyor();
	}
}

void AKRConveyorAttachmentHologram::PostHologramPlacement( const FHitResult& hitResult )
{
	// An attachment that stands inside a belt looks joined to it, so it snaps to that belt.
	// If it has already snapped to the free end of another one, it may hardly move, or its port would leave that end.
	constexpr float MaxHoverGap = 50.f;
	const bool MaySnap = !mSnappedConveyor && !mUpgradedConveyorAttachment && !IsHologramLocked();
	const float MaxDistance = mSnappedConnection ? AttachmentRules::MaxSnappedPortGap : MaxHoverGap;
	AKRBuildableConveyorBelt* const Belt = MaySnap ? AttachmentRules::FindBeltThrough( GetWorld(), GetActorLocation(), MaxDistance ) : nullptr;
	if( Belt && TrySnapToBelt( *Belt, GetActorLocation() ) )
	{
		ClearSnappedConnection();
	}
	Super::PostHologramPlacement( hitResult );
}

void AKRConveyorAttachmentHologram::ClearSnappedConveyor()
{
	mSnappedConveyor = nullptr;
	mSnappedConveyorOffset = 0.f;
}

void AKRConveyorAttachmentHologram::ClearSnappedConnection()
{
	mSnappedConnection = nullptr;
	mSnappingConnectionIndex = INDEX_NONE;
}

bool AKRConveyorAttachmentHologram::TrySnapToActor( const FHitResult& hitResult )
{
	ClearSnappedConnection();
	if( AKRBuildableConveyorBelt* const Belt = Cast<AKRBuildableConveyorBelt>( hitResult.GetActor() ) )
	{
		return TrySnapToBelt( *Belt, hitResult.Location );
	}
	if( AKRBuildableConveyorAttachment* const Attachment = Cast<AKRBuildableConveyorAttachment>( hitResult.GetActor() ) )
	{
		StackOn( *Attachment, hitResult.Location );
		return true;
	}
	return false;
}

bool AKRConveyorAttachmentHologram::TrySnapToBelt( AKRBuildableConveyorBelt& belt, const FVector& aim )
{
	mSnappedBuilding = &belt;
	const float Offset = belt.FindOffsetClosestToLocation( aim );
	if( ( Offset < AttachmentRules::FreeEndZone && !belt.GetConnection0()->IsConnected() )
		|| ( Offset > belt.GetLength() - AttachmentRules::FreeEndZone && !belt.GetConnection1()->IsConnected() ) )
	{
		return false;
	}
	mSnappedConveyor = &belt;
	mSnappedConveyorOffset = Offset;

	if( !mIsSnappedToClearanceBox && mSnapToGuideLines )
	{
		FVector Location, Direction;
		belt.GetLocationAndDirectionAtOffset( Offset, Location, Direction );
		mGuidelineSnapResult = SnapLocationToGuidelines( Location );
		if( mGuidelineSnapResult.mIsValid )
		{
			mSnappedConveyorOffset = belt.FindOffsetClosestToLocation( mGuidelineSnapResult.mSnappedLocation );
		}
	}
	MoveOntoBelt();
	mSnappedConveyorOffset += static_cast<float>(
		KRConnectionSearch::FindShiftToSide( mCachedFactoryConnectionComponents, GetActorForwardVector(), &AttachmentRules::FindConveyorAt ) );
	MoveOntoBelt();
	return true;
}

FFloatInterval AKRConveyorAttachmentHologram::GetOffsetsWithinBelt() const
{
	const UKRFactoryConnectionComponent& End = *mSnappedConveyor->GetConnection1();
	const float Length = mSnappedConveyor->GetLength();
	const float KeptLength = FMath::Min( AttachmentRules::UncutZone, Length / 2.f );
	const bool FollowsAttachment = AttachmentRules::LeadsTo<AKRBuildableConveyorAttachment>( *mSnappedConveyor->GetConnection0() );
	const bool LeadsToBuilding = End.IsConnected() && !AttachmentRules::LeadsTo<AKRBuildableConveyorBase>( End );
	return FFloatInterval( FollowsAttachment ? KeptLength : 0.f, LeadsToBuilding ? Length - KeptLength : Length );
}

void AKRConveyorAttachmentHologram::MoveOntoBelt()
{
	mSnappedConveyorOffset = GetOffsetsWithinBelt().Clamp( mSnappedConveyorOffset );
	FVector Location, Direction;
	mSnappedConveyor->GetLocationAndDirectionAtOffset( mSnappedConveyorOffset, Location, Direction );
	SetActorLocationAndRotation( Location, FRotationMatrix::MakeFromX( Direction ).ToQuat() );
}

void AKRConveyorAttachmentHologram::StackOn( AKRBuildableConveyorAttachment& attachment, const FVector& aim )
{
	mSnappedBuilding = &attachment;

	const FVector Up = attachment.GetActorUpVector();
	const double Side = ( ( aim - attachment.GetActorLocation() ) | Up ) < 0.0 ? -1.0 : 1.0;
	const FRotator Heading( 0.0, ApplyScrollRotationTo( static_cast<float>( attachment.GetActorRotation().Yaw ), true ), 0.0 );
	SetActorLocationAndRotation(
		attachment.GetActorLocation() + Up * Side * AttachmentRules::StackingDistance, FRotationMatrix::MakeFromZX( Up, Heading.Vector() ).ToQuat() );
}

void AKRConveyorAttachmentHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !TrySnapToFreeConnection( hitResult ) )
	{
		ClearSnappedConnection();
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

UKRFactoryConnectionComponent* AKRConveyorAttachmentHologram::FindFreeConnection( const FHitResult& hitResult ) const
{
	return UKRFactoryConnectionComponent::FindOverlappingConnections( GetWorld(), hitResult.Location + FVector::UpVector * AttachmentRules::SearchHeight,
		hitResult.GetActor(), AttachmentRules::SearchRadius, EFactoryConnectionConnector::FCC_CONVEYOR, EFactoryConnectionDirection::FCD_ANY,
		{ AKRBuildableConveyorBase::StaticClass() } );
}

bool AKRConveyorAttachmentHologram::TrySnapToFreeConnection( const FHitResult& hitResult )
{
	// The search returns only the ports of belts and lifts.
	UKRFactoryConnectionComponent* const Target = mSnappedConveyor ? nullptr : FindFreeConnection( hitResult );
	if( !Target )
	{
		return false;
	}

	// The scroll rotation chooses the port: the one that faces the target best when the hologram is turned that way.
	SetActorLocationAndRotation( hitResult.Location, FRotator( 0.0, ApplyScrollRotationTo( 0.f ), 0.0 ) );
	const int32 Index = AttachmentRules::FindPortFacing( mCachedFactoryConnectionComponents, *Target );
	if( Index == INDEX_NONE )
	{
		return false;
	}

	mSnappedConnection = Target;
	mSnappingConnectionIndex = static_cast<int8>( Index );
	SnapToConnection( *Target, *mCachedFactoryConnectionComponents[ Index ], hitResult.Location + hitResult.ImpactNormal );
	return true;
}

void AKRConveyorAttachmentHologram::SnapToConnection(
	const UKRFactoryConnectionComponent& target, const UKRFactoryConnectionComponent& own, const FVector& aim )
{
	const FQuat Rotation = FRotationMatrix::MakeFromXZ( -KRConnectionSearch::GetLeaveDirection( target, aim ), target.GetUpVector() ).ToQuat();

	mSnappedBuilding = Cast<AKRBuildable>( target.GetOwner() );
	SetActorTransform( own.GetRelativeTransform().Inverse() * FTransform( Rotation, target.GetConnectorLocation() ) );
}

bool AKRConveyorAttachmentHologram::CanNudgeHologram() const
{
	return !IsValid( mSnappedConnection ) && !IsValid( mSnappedConveyor ) && Super::CanNudgeHologram();
}

int32 AKRConveyorAttachmentHologram::GetRotationStep() const
{
	if( mSnappedBuilding || mSnappedConnection || mIsSnappedToClearanceBox || mGuidelineSnapResult.mIsValid )
	{
		return 90;
	}
	return mSnapToGuideLines && mSnappedAttachmentPoint ? 10 : 0;
}

bool AKRConveyorAttachmentHologram::ShouldActorBeConsideredForGuidelines( AActor* actor ) const
{
	return Super::ShouldActorBeConsideredForGuidelines( actor ) && !( mSnappedConveyor && Cast<AKRBuildablePoleBase>( actor ) );
}

// --- Upgrades ---

AActor* AKRConveyorAttachmentHologram::GetUpgradedActor() const { return mUpgradedConveyorAttachment; }

bool AKRConveyorAttachmentHologram::SetUpgradeTarget( AActor* actor )
{
	mUpgradedConveyorAttachment = nullptr;
	AKRBuildableConveyorAttachment* const Attachment = CanReplace( actor ) ? Cast<AKRBuildableConveyorAttachment>( actor ) : nullptr;
	if( !Attachment || TInlineComponentArray<UKRFactoryConnectionComponent*>( Attachment ).Num() != mCachedFactoryConnectionComponents.Num() )
	{
		return false;
	}

	mUpgradedConveyorAttachment = Attachment;
	ClearSnappedConveyor();
	ClearSnappedConnection();
	SetActorTransform( Attachment->GetActorTransform() );
	return true;
}

void AKRConveyorAttachmentHologram::CheckUpgradeConnections()
{
	const TInlineComponentArray<UKRFactoryConnectionComponent*> OldPorts( mUpgradedConveyorAttachment );
	for( int32 Index = 0; Index < mCachedFactoryConnectionComponents.Num(); ++Index )
	{
		// A message sets the directions of the hologram's ports, but not those of the building that it builds.
		const FVector Location = mCachedFactoryConnectionComponents[ Index ]->GetRelativeLocation();
		const auto CanBeReplaced = [ & ]( const UKRFactoryConnectionComponent* oldPort )
		{
			return ( !oldPort->IsConnected() || oldPort->GetDirection() == mPortDirections[ Index ] )
				&& FVector::DistSquared( oldPort->GetRelativeLocation(), Location ) <= FMath::Square( AttachmentRules::MaxUpgradePortDistance );
		};
		if( !OldPorts.ContainsByPredicate( CanBeReplaced ) )
		{
			AddConstructDisqualifier( UKRCDInvalidUpgradeConnections::StaticClass() );
			return;
		}
	}

	const auto HandsToNoConveyor = []( const UKRFactoryConnectionComponent* oldPort )
	{
		const AKRBuildable* const Partner = oldPort->GetConnectedBuildable();
		return oldPort->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT && Partner && !Partner->IsA<AKRBuildableConveyorBase>();
	};
	if( mBuildClass->IsChildOf( AKRBuildableSplitterSmart::StaticClass() ) && OldPorts.ContainsByPredicate( HandsToNoConveyor ) )
	{
		AddConstructDisqualifier( UKRCDInvalidUpgradeConnections::StaticClass() );
	}
}

// --- Checks ---

void AKRConveyorAttachmentHologram::PostConstructMessageDeserialization()
{
	Super::PostConstructMessageDeserialization();
	if( IsValid( mSnappedConveyor ) )
	{
		MoveOntoBelt();
	}
}

void AKRConveyorAttachmentHologram::GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const
{
	Super::GetIgnoredClearanceActors( out_ignoredActors );
	if( mSnappedConveyor )
	{
		out_ignoredActors.AddUnique( mSnappedConveyor );
	}
}

TSubclassOf<UKRConstructDisqualifier> AKRConveyorAttachmentHologram::GetConstructDisqualifierFromClearanceOverlap(
	const EClearanceOverlapResult& overlapResult, AActor* otherActor ) const
{
	constexpr double SamePlaceDistance = 10.0;
	if( !mUpgradedConveyorAttachment && Cast<AKRBuildableConveyorAttachment>( otherActor )
		&& FVector::Dist( otherActor->GetActorLocation(), GetActorLocation() ) <= SamePlaceDistance )
	{
		return UKRCDEncroachingClearance::StaticClass();
	}
	return Super::GetConstructDisqualifierFromClearanceOverlap( overlapResult, otherActor );
}

void AKRConveyorAttachmentHologram::CheckValidPlacement()
{
	if( IsValid( mUpgradedConveyorAttachment ) )
	{
		CheckUpgradeConnections();
	}
	else if( !IsSnapTargetAvailable() || IsStackedIntoFloor() )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
	else if( mSnappedConveyor )
	{
		CheckTurn();
	}
	Super::CheckValidPlacement();
}

bool AKRConveyorAttachmentHologram::IsSnapTargetAvailable() const
{
	// What has been destroyed arrives as null, but its offset or index still tells of it.
	if( mSnappedConveyor || mSnappedConveyorOffset > 0.f )
	{
		return FHologramHelpers::IsStanding( mSnappedConveyor );
	}
	if( !mSnappedConnection && mSnappingConnectionIndex == INDEX_NONE )
	{
		return true;
	}

	const AActor* const Conveyor = IsValid( mSnappedConnection ) ? Cast<AKRBuildableConveyorBase>( mSnappedConnection->GetOwner() ) : nullptr;
	if( !FHologramHelpers::IsStanding( Conveyor ) || mSnappedConnection->IsConnected()
		|| !mCachedFactoryConnectionComponents.IsValidIndex( mSnappingConnectionIndex ) )
	{
		return false;
	}
	const FVector OwnPort = mCachedFactoryConnectionComponents[ mSnappingConnectionIndex ]->GetComponentLocation();
	return FVector::Dist( OwnPort, mSnappedConnection->GetComponentLocation() ) <= AttachmentRules::MaxSnappedPortGap;
}

bool AKRConveyorAttachmentHologram::IsStackedIntoFloor() const
{
	const AKRBuildableConveyorAttachment* const Attachment = Cast<AKRBuildableConveyorAttachment>( mSnappedBuilding );
	TArray<FHitResult> Hits;
	if( IsValid( Attachment ) && GetActorLocation().Z < Attachment->GetActorLocation().Z )
	{
		GetWorld()->LineTraceMultiByObjectType(
			Hits, Attachment->GetActorLocation(), GetActorLocation(), FCollisionObjectQueryParams::AllStaticObjects, FCollisionQueryParams::DefaultQueryParam );
	}
	return Hits.ContainsByPredicate(
		[]( const FHitResult& hit ) { return Cast<ALandscapeProxy>( hit.GetActor() ) || IsFloor( FHologramHelpers::GetHitActor( hit ) ); } );
}

void AKRConveyorAttachmentHologram::CheckTurn()
{
	FVector Location, Before, Behind;
	mSnappedConveyor->GetLocationAndDirectionAtOffset( mSnappedConveyorOffset - mMaxValidTurnOffset, Location, Before );
	mSnappedConveyor->GetLocationAndDirectionAtOffset( mSnappedConveyorOffset + mMaxValidTurnOffset, Location, Behind );
	if( FHologramHelpers::GetAngleBetween( Before.GetSafeNormal(), Behind.GetSafeNormal() ) >= mMaxValidTurnAngle )
	{
		AddConstructDisqualifier( UKRCDConveyorAttachmentTooSharpTurn::StaticClass() );
	}
}

// --- Construction ---

void AKRConveyorAttachmentHologram::ConfigureComponents( AKRBuildable* inBuildable ) const
{
	Super::ConfigureComponents( inBuildable );
	if( !inBuildable->IsA<AKRBuildableConveyorAttachment>() )
	{
		return;
	}
	if( mSnappedConveyor )
	{
		JoinIntoBelt( *inBuildable );
	}

	// Whatever ends at a port is joined to it: the free end that the hologram has snapped to, and the conveyors that another attachment has left there.
	for( UKRFactoryConnectionComponent* const Port : TInlineComponentArray<UKRFactoryConnectionComponent*>( inBuildable ) )
	{
		if( UKRFactoryConnectionComponent* const Conveyor = Port->IsConnected() ? nullptr : AttachmentRules::FindConveyorAt( *Port ) )
		{
			Port->SetConnection( Conveyor );
		}
	}
}

void AKRConveyorAttachmentHologram::JoinIntoBelt( AKRBuildable& attachment ) const
{
	UKRFactoryConnectionComponent* Upstream = nullptr;
	UKRFactoryConnectionComponent* Downstream = nullptr;
	bool IsCut = false;
	const FFloatInterval Offsets = GetOffsetsWithinBelt();
	const float Length = mSnappedConveyor->GetLength();
	if( mSnappedConveyorOffset < AttachmentRules::UncutZone && Offsets.Contains( 0.f ) )
	{
		Downstream = mSnappedConveyor->GetConnection0();
		Upstream = Downstream->GetConnection();
	}
	else if( mSnappedConveyorOffset > Length - AttachmentRules::UncutZone && Offsets.Contains( Length ) )
	{
		Upstream = mSnappedConveyor->GetConnection1();
		Downstream = Upstream->GetConnection();
	}
	else
	{
		const TArray<AKRBuildableConveyorBelt*> Halves = AKRBuildableConveyorBelt::Split( mSnappedConveyor, mSnappedConveyorOffset, false );
		check( Halves.Num() == 2 );
		Upstream = Halves[ 0 ]->GetConnection1();
		Downstream = Halves[ 1 ]->GetConnection0();
		IsCut = true;
	}

	const auto Link = [ &attachment ]( FName portName, UKRFactoryConnectionComponent* partner )
	{
		UKRFactoryConnectionComponent* const Port = FindObjectFast<UKRFactoryConnectionComponent>( &attachment, portName );
		if( Port && partner )
		{
			partner->ClearConnection();
			Port->SetConnection( partner );
		}
	};
	Link( mInputConnection1, Upstream );
	Link( mOutputConnection1, Downstream );

	// The run must be parted also if it has no chain yet, or its chain would later carry the items past the attachment.
	if( !IsCut )
	{
		AKRBuildableSubsystem::Get( GetWorld() )->SplitConveyorGroupFromAttachment( mSnappedConveyor );
	}
}

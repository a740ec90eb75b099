/*
 * Gives a vertical conveyor its ports, clearance and meshes, which follow from the top transform,
 * the flow direction and the passthroughs at its two ends. A change of the top transform has to be
 * followed by a new mLength. The ports are placed before the meshes are made, since a bellow takes
 * its position from its port. Items ride on a straight line from the input end to the output end,
 * placed either by a full transform or by a render frame that is cached at begin play. Clients get
 * the shape with the first replication and repeat the setup when the passthroughs arrive later.
 */
#include "Buildables/KRBuildableConveyorLift.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePoleBase.h"
#include "Buildables/KRSplineShape.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Conveyors/KRConveyorLiftColumn.h"
#include "Conveyors/KRConveyorLiftVisibilityMesh.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/StaticMesh.h"
#include "Net/UnrealNetwork.h"
#include "RenderTransform.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableConveyorLift )

namespace LiftShape
{
	static FInstanceData MakeInstance( UStaticMesh* mesh, const FTransform& transform, FName collisionProfile = TEXT( "BlockAllExceptCamera" ) )
	{
		FInstanceData Instance;
		Instance.StaticMesh = mesh;
		Instance.RelativeTransform = transform;
		Instance.CollisionProfileName = collisionProfile;
		Instance.NumCustomDataFloats = 20;
		return Instance;
	}
}

const FVector2D AKRBuildableConveyorLift::CLEARANCE_EXTENT_2D( 100.0, 100.0 );

AKRBuildableConveyorLift::AKRBuildableConveyorLift()
{
	mIsLift = true;

	mVisibilityComponent = CreateDefaultSubobject<UKRConveyorLiftVisibilityMesh>( TEXT( "VisibilityMesh" ) );
	mVisibilityComponent->SetCachedMaxDrawDistance( 50000.f );
	mVisibilityComponent->SetupAttachment( RootComponent );
}

void AKRBuildableConveyorLift::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These are sent once, with the actor's first replication; a later change on the server does
	// not reach a client that already has the lift.
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorLift, mTopTransform, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorLift, mIsReversed, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorLift, mSnappedPassthroughs, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorLift, mOpposingConnectionClearance, COND_InitialOnly );
}

/** Replaces a transform that only a damaged save has. The lift would have no length, or one that no memory holds. */
static void EnsureReachableTop( FTransform& topTransform )
{
	if( topTransform.ContainsNaN() || KRSplineShape::IsBeyondAnyWorld( topTransform.GetTranslation() ) )
	{
		constexpr double Height = 400.0;
		topTransform = FTransform( FVector( 0.0, 0.0, Height ) );
	}
}

void AKRBuildableConveyorLift::BeginPlay()
{
	// The height, the ports and the clearance all read the top transform, so it is made valid
	// before any of them.
	mSnappedPassthroughs.SetNum( 2 );
	EnsureReachableTop( mTopTransform );
	mLength = GetHeight();
	SetupConnections();

	Super::BeginPlay();

	SetupClearance();
	// The cached frame includes the actor's transform as it is now, so a lift that moved later
	// would need a new one.
	CacheItemRenderFrame();
}

void AKRBuildableConveyorLift::SetupClearance()
{
	FKRClearanceData Clearance;
	Clearance.Type = EClearanceType::CT_Soft;
	Clearance.ClearanceBox = FitClearance( static_cast<float>( mTopTransform.GetTranslation().Z ), mMeshHeight, CLEARANCE_EXTENT_2D, FVector::ZeroVector,
		GetSnappedPassthrough( BottomEnd ) != nullptr, false, false );
	// Start again from the class default, because OnRep_SnappedPassthroughs repeats this call and
	// the box for the old passthroughs would otherwise stay in the list.
	mClearanceData = GetDefault<AKRBuildableConveyorLift>( GetClass() )->mClearanceData;
	AddClearanceData( Clearance );

	constexpr double VisibilityMeshExtent = 50.0;
	// A static component refuses to move once it is registered in a running game, so it is movable
	// for just these two changes.
	mVisibilityComponent->SetMobility( EComponentMobility::Movable );
	mVisibilityComponent->SetRelativeScale3D( Clearance.ClearanceBox.GetExtent() / VisibilityMeshExtent );
	mVisibilityComponent->SetRelativeLocation( Clearance.ClearanceBox.GetCenter() );
	mVisibilityComponent->SetMobility( EComponentMobility::Static );
}

void AKRBuildableConveyorLift::PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion )
{
	Super::PostLoadGame_Implementation( saveVersion, gameVersion );

	// The loaded chain may begin play before the lift does.
	EnsureReachableTop( mTopTransform );
	mLength = GetHeight();
}

void AKRBuildableConveyorLift::Upgrade_Implementation( AActor* newActor )
{
	Super::Upgrade_Implementation( newActor );
	AKRBuildableConveyorLift* const NewLift = Cast<AKRBuildableConveyorLift>( newActor );
	if( !NewLift )
	{
		return;
	}
	NewLift->AddItems( TakeItems() );
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		AKRBuildablePassthrough* const Passthrough = GetSnappedPassthrough( End );
		NewLift->SetSnappedPassthrough( End, Passthrough );
		// With its slot emptied, this lift no longer tells the passthrough about its own
		// dismantling, while the new lift still stands there.
		SetSnappedPassthrough( End, nullptr );
		if( Passthrough )
		{
			Passthrough->ReplaceSnappedConnection( GetConnectionAtEnd( End ), NewLift->GetConnectionAtEnd( End ) );
		}
	}
}

void AKRBuildableConveyorLift::Dismantle_Implementation()
{
	for( const int32 End : { BottomEnd, TopEnd } )
	{
		// The flag is read before the base class runs, so a lift that is already dismantled does
		// not report to its passthroughs again.
		if( AKRBuildablePassthrough* const Passthrough = GetSnappedPassthrough( End ); Passthrough && !mIsDismantled )
		{
			Passthrough->OnAttachedBuildableDismantled( this );
		}
	}
	Super::Dismantle_Implementation();
}

bool AKRBuildableConveyorLift::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	return AKRBuildablePoleBase::LinesUpWithPoles( hologram ) || Super::ShouldShowCenterGuidelinesForHologram( hologram );
}

// ---------------------------------------------------------------------------------------------------------------------
// Shape

void AKRBuildableConveyorLift::SetTopTransform( const FTransform& topTransform )
{
	mTopTransform = topTransform;
	// The engine calls a C++ OnRep function on clients alone, so the server has to call it here to
	// update its length.
	OnRep_TopTransform();
}

void AKRBuildableConveyorLift::OnRep_TopTransform()
{
	mLength = GetHeight();
	mItems.ConveyorLength = mLength;
}

// Also gives null for an index outside the array, so it can be asked before the two slots exist.
AKRBuildablePassthrough* AKRBuildableConveyorLift::GetSnappedPassthrough( int32 end ) const
{
	return mSnappedPassthroughs.IsValidIndex( end ) && IsValid( mSnappedPassthroughs[ end ] ) ? mSnappedPassthroughs[ end ].Get() : nullptr;
}

void AKRBuildableConveyorLift::SetSnappedPassthrough( int32 end, AKRBuildablePassthrough* passthrough )
{
	mSnappedPassthroughs.SetNum( 2 );
	mSnappedPassthroughs[ end ] = passthrough;
}

// The references may resolve after the lift has begun play and drawn itself without them. Then the
// ports and the clearance are set up again, and the instances, if there are some already, are
// replaced.
void AKRBuildableConveyorLift::OnRep_SnappedPassthroughs()
{
	if( HasActorBegunPlay() )
	{
		// SetupConnection registers a port that is not registered, so taking both out here makes
		// them register again at their new place.
		mConnection0->UnregisterComponent();
		mConnection1->UnregisterComponent();
		SetupConnections();
		SetupClearance();
	}
	if( mHasSetupInstances )
	{
		RemoveInstances();
		mHasScriptSetupInstances ? SetupInstances( mIsPlayingBuildEffect ) : SetupInstances_Native( mIsPlayingBuildEffect );
	}
}

void AKRBuildableConveyorLift::SetupConnections()
{
	mConnection0->SetDirection( EFactoryConnectionDirection::FCD_INPUT );
	mConnection1->SetDirection( EFactoryConnectionDirection::FCD_OUTPUT );

	// The facing counts for ends inside a passthrough. With the input at 0 and the output at 400
	// the lift carries up, so the input port looks down and the output port up; a lift that
	// carries down turns both round.
	const bool CarriesUp = GetEndTransform( GetOutputEnd() ).GetTranslation().Z > GetEndTransform( GetInputEnd() ).GetTranslation().Z;
	const FVector InputFacing = CarriesUp ? -FVector::UpVector : FVector::UpVector;
	SetupConnection( GetInputEnd(), InputFacing, mOpposingConnectionClearance[ 0 ] );
	SetupConnection( GetOutputEnd(), -InputFacing, mOpposingConnectionClearance[ 1 ] );
}

// An end in a passthrough takes just the position of its end transform and looks straight up or
// down, while a free end takes the whole transform. The clearance is written for free ends and by
// the server, because clients receive it by replication and an end in a passthrough has no bellow.
void AKRBuildableConveyorLift::SetupConnection( int32 end, const FVector& facingInPassthrough, float& out_opposingClearance )
{
	UKRFactoryConnectionComponent* const Port = GetConnectionAtEnd( end );
	if( GetSnappedPassthrough( end ) )
	{
		Port->SetRelativeLocationAndRotation( GetEndTransform( end ).GetTranslation(), facingInPassthrough.ToOrientationQuat() );
	}
	else
	{
		Port->SetRelativeTransform( GetEndTransform( end ) );
		if( HasAuthority() )
		{
			const UKRFactoryConnectionComponent* const Partner = Port->GetConnection();
			// Another conveyor does not count as a machine, so it leaves the clearance at 0 and
			// the bellow at its normal length.
			const bool FacesMachine = IsValid( Partner ) && !Cast<AKRBuildableConveyorBase>( Partner->GetOwner() );
			out_opposingClearance = FacesMachine ? Partner->GetConnectorClearance() : 0.f;
		}
	}
	if( !Port->IsRegistered() )
	{
		Port->RegisterComponent();
	}
}

// Projects the location on the line of travel: a point 150 units along the lift and 80 to its side
// gives 150, and one before the input gives 0.
float AKRBuildableConveyorLift::FindOffsetClosestToLocation( const FVector& location ) const
{
	FVector Start, Direction;
	GetLocationAndDirectionAtOffset( 0.f, Start, Direction );
	return FMath::Clamp( static_cast<float>( FVector::DotProduct( location - Start, Direction ) ), 0.f, GetHeight() );
}

void AKRBuildableConveyorLift::GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const
{
	const FVector Start = GetEndLocationInWorld( GetInputEnd() );
	out_direction = ( GetEndLocationInWorld( GetOutputEnd() ) - Start ).GetSafeNormal();
	out_location = Start + out_direction * FMath::Clamp( offset, 0.f, GetHeight() );
}

float AKRBuildableConveyorLift::GetDistanceBetweenFirstConnection() const
{
	return mIsReversed ? Super::GetDistanceBetweenLastConnection() : Super::GetDistanceBetweenFirstConnection();
}

float AKRBuildableConveyorLift::GetDistanceBetweenLastConnection() const
{
	return mIsReversed ? Super::GetDistanceBetweenFirstConnection() : Super::GetDistanceBetweenLastConnection();
}

// The box is in the lift's own space. A height of 400 and a mesh height of 200 give a centre of
// (400 + 200 - 100) / 2 = 250 and a half height of 700 / 2 - 30 = 320, so without extra extent it
// spans -70 to 570. With the bottom in a passthrough, the centre is 150 + 50 = 200 and the half
// height 220, which spans -20 to 420. A negative height lowers the centre, while the half height
// uses the absolute value.
FBox AKRBuildableConveyorLift::FitClearance(
	float height, float meshHeight, const FVector2D& extent2D, const FVector& extraExtent, bool bottomInPassthrough, bool overriddenShift, bool overrideShift )
{
	const float Shortening = bottomInPassthrough ? 200.f : 0.f;
	const float Shift = ( overrideShift ? overriddenShift : bottomInPassthrough ) ? 50.f : 0.f;
	const FVector Center = FVector::UpVector * ( ( height + meshHeight - 100.f - Shortening ) * 0.5f + Shift );
	const float HalfHeight = ( FMath::Abs( height ) + meshHeight + 100.f - Shortening ) * 0.5f - 30.f;
	const FVector Extent = FVector( extent2D.X, extent2D.Y, HalfHeight ) + extraExtent;
	return FBox( Center - Extent, Center + Extent );
}

// ---------------------------------------------------------------------------------------------------------------------
// Drawing

void AKRBuildableConveyorLift::CacheItemRenderFrame()
{
	const FTransform Frame = GetItemTransform( 0.f ) * GetActorTransform();
	mItemRenderRotation[ 0 ] = FVector3f( Frame.TransformVector( FVector::ForwardVector ) );
	mItemRenderRotation[ 1 ] = FVector3f( Frame.TransformVector( FVector::RightVector ) );
	mItemRenderRotation[ 2 ] = FVector3f( Frame.TransformVector( FVector::UpVector ) );
	mItemRenderOrigin = FVector3f( Frame.GetTranslation() );
	mItemRenderDirection = FVector3f( GetTravelDirection() );
}

// The sign of the top's Z counts: a top at -400 makes an unreversed lift carry down. A top at 0
// gives a zero vector, and items then stay at the input.
FVector AKRBuildableConveyorLift::GetTravelDirection() const
{
	const FVector BottomToTop = FVector( 0.0, 0.0, mTopTransform.GetTranslation().Z ).GetSafeNormal();
	return mIsReversed ? -BottomToTop : BottomToTop;
}

// The rotation of the top applies at all offsets, so an item keeps one facing during its whole
// ride.
FTransform AKRBuildableConveyorLift::GetItemTransform( float offset ) const
{
	return FTransform( mTopTransform.GetRotation(), GetEndTransform( GetInputEnd() ).GetTranslation() + GetTravelDirection() * offset );
}

// Needs the frame from CacheItemRenderFrame. A negative offset is drawn at the input end instead
// of before it.
FRenderTransform AKRBuildableConveyorLift::GetItemRenderTransform( float offset ) const
{
	return FRenderTransform(
		mItemRenderRotation[ 0 ], mItemRenderRotation[ 1 ], mItemRenderRotation[ 2 ], mItemRenderOrigin + mItemRenderDirection * FMath::Max( 0.f, offset ) );
}

const UPrimitiveComponent* AKRBuildableConveyorLift::GetVisibilityMesh() const { return mVisibilityComponent; }

void AKRBuildableConveyorLift::TickSingleItemTransform( const FConveyorBeltItem& item, FItemInstanceCounts& counts )
{
	constexpr float ItemCullDistance = 20000.f;
	constexpr float ShelfCullDistance = 30000.f;
	const TSubclassOf<UKRItemDescriptor> ItemClass = item.Item.ItemClass;
	const FTransform Transform = GetItemTransform( item.Offset );
	PlaceItemInstance( ItemClass->GetFName(), UKRItemDescriptor::GetItemMesh( ItemClass ), ItemCullDistance, Transform, counts );
	if( mShelfMesh )
	{
		PlaceItemInstance( mShelfMesh->GetFName(), mShelfMesh, ShelfCullDistance, Transform, counts );
	}
}

void AKRBuildableConveyorLift::BuildStaticItemInstances()
{
	Super::BuildStaticItemInstances();
	UInstancedStaticMeshComponent& Shelves = AddFrozenItemMeshes( mShelfMesh );
	for( const FConveyorBeltItem& Item : mItems.Items )
	{
		Shelves.AddInstance( GetItemTransform( Item.Offset ) );
	}
}

TArray<FInstanceData> AKRBuildableConveyorLift::GetActorLightweightInstanceData_Implementation() const
{
	TArray<FInstanceData> Instances;
	// BeginPlay makes the two slots, so an empty array belongs to a lift that is not set up, such
	// as a class default object.
	if( mConveyorLiftSparesDataCDO && !mSnappedPassthroughs.IsEmpty() )
	{
		// The indices must match those in SetupConnections: 0 for the input end and 1 for the
		// output end.
		AppendBellow( GetInputEnd(), mOpposingConnectionClearance[ 0 ], Instances );
		AppendBellow( GetOutputEnd(), mOpposingConnectionClearance[ 1 ], Instances );
		Instances.Append( MakeSegments() );
	}
	return Instances;
}

void AKRBuildableConveyorLift::AppendBellow( int32 end, float opposingClearance, TArray<FInstanceData>& out_instances ) const
{
	if( GetSnappedPassthrough( end ) )
	{
		return;
	}
	// The bellow stretches from the lift's end to the connector of the machine in front of it.
	constexpr float BellowLength = 100.f;
	const UKRFactoryConnectionComponent* const Port = GetConnectionAtEnd( end );
	const FQuat Rotation = Port->GetRelativeTransform().GetRotation();
	// The bellow begins one length short of the port's own clearance, so a clearance of 150 puts
	// it 50 units in front of the port.
	const FVector Location = Port->GetRelativeLocation() + Rotation.GetForwardVector() * ( Port->GetConnectorClearance() - BellowLength );
	// An opposing clearance of 150 stretches the bellow to (150 + 100) / 100 = 2.5 times its
	// length; with 0 it keeps its size.
	const FVector Scale( ( opposingClearance + BellowLength ) / BellowLength, 1.0, 1.0 );
	out_instances.Add( LiftShape::MakeInstance( mConveyorLiftSparesDataCDO->mBellowMesh, FTransform( Rotation, Location, Scale ), TEXT( "BlockAll" ) ) );
}

TArray<FInstanceData> AKRBuildableConveyorLift::MakeSegments() const
{
	const UKRBuildableConveyorLiftSparseData& Meshes = *mConveyorLiftSparesDataCDO;
	const FConveyorLiftColumn Column = {
		.TopTransform = mTopTransform,
		.BottomHole = GetSnappedPassthrough( BottomEnd ),
		.TopHole = GetSnappedPassthrough( TopEnd ),
		.IsReversed = mIsReversed,
		.SegmentHeight = Meshes.mMeshHeight,
		.BottomMesh = Meshes.mBottomMesh,
		.MidMesh = Meshes.mMidMesh,
		.HalfMidMesh = Meshes.mHalfMidMesh,
		.TopMesh = Meshes.mTopMesh,
		.FlipsDownwardFlow = mFlipMeshOnReverse,
		.FlipOffset = 100.0,
	};

	TArray<FInstanceData> Instances;
	for( const FConveyorLiftColumn::FSegment& Segment : Column.MakeSegments() )
	{
		Instances.Add( LiftShape::MakeInstance( Segment.Mesh, Segment.Transform ) );
	}
	return Instances;
}

/*
 * Places a pillar by its foot on foundations and walls, below tracks or at the attachment points
 * of other pillars, and can extend it to a column. In the zoop build mode, the first placement
 * step fixes the start; after that the aim changes only mCurrentZoop, a signed count of pillars
 * along the axis. Preview, clearance checks and construction all take their steps from
 * GetZoopSteps with this count, so they agree on the column. The flags set while snapping decide
 * later in which directions the column may grow.
 */
#include "Hologram/KRPillarHologram.h"

#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildablePillar.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRBuildableWall.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRArchitectureGeometry.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPillarHologram )

AKRPillarHologram::AKRPillarHologram()
{
	mInstancedMeshComponent = CreateDefaultSubobject<UInstancedStaticMeshComponent>( TEXT( "Instanced Mesh Component" ) );
	mInstancedMeshComponent->SetupAttachment( RootComponent );
	FHologramHelpers::MarkAsHologramMesh( *mInstancedMeshComponent );

	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
	mCreateClearanceSnapMeshVisualization = false;
}

void AKRPillarHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPillarHologram, mBuildStep );
	DOREPLIFETIME( AKRPillarHologram, mCurrentZoop );
}

void AKRPillarHologram::BeginPlay()
{
	Super::BeginPlay();

	// Foundations, pillars and tracks are valid for every buildable hologram.
	AddValidHitClass( AKRBuildableWall::StaticClass() );

	// The size comes from the class defaults. If the build class is no pillar, neither size nor
	// mesh is set, and the zoop preview returns early for lack of a mesh.
	if( const AKRBuildablePillar* const Defaults = GetDefaultBuildable<AKRBuildablePillar>() )
	{
		mPillarSize = Defaults->GetSize();
		SetupZoopMesh();
	}
	SetMaterialState( mPlacementMaterialState );

	// A client that begins to watch in the middle of a zoop has received the zoop and the step already.
	if( HasAuthority() )
	{
		mBuildStep = EPillarHologramBuildStep::PHBS_Placement;
	}
	else
	{
		OnRep_CurrentZoop();
	}
}

void AKRPillarHologram::SetupZoopMesh()
{
	for( UStaticMeshComponent* const Mesh : TInlineComponentArray<UStaticMeshComponent*>( this ) )
	{
		// Takes the first tagged mesh. The instanced component is a static mesh component too and
		// appears in this search, so it must be excluded or it could become its own source.
		if( !mMeshComponent && Mesh != mInstancedMeshComponent && Mesh->ComponentHasTag( HOLOGRAM_MESH_TAG ) )
		{
			mMeshComponent = Mesh;
		}
	}
	checkf( mMeshComponent, TEXT( "The pillar class %s has no static mesh." ), *mBuildClass->GetName() );
	mInstancedMeshComponent->SetStaticMesh( mMeshComponent->GetStaticMesh() );
}

// --- Snapping ---

bool AKRPillarHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// While zooping, the pillar stays where it is. Returning before the resets below keeps the
	// snap flags, which limit the direction of the zoop.
	if( IsZooping() )
	{
		return false;
	}
	// Each new aim starts without the previous target, so that an earlier surface or track doesn't
	// limit a later zoop. Targets handled by the base class leave both flags false, and the column
	// may grow both ways.
	ClearSnapTargets();
	mIsSnappedToSurface = false;
	mIsSnappedToTrack = false;

	AActor* const Actor = hitResult.GetActor();
	if( AKRBuildableFoundation* const Foundation = Cast<AKRBuildableFoundation>( Actor ) )
	{
		return TrySnapToFoundation( *Foundation, hitResult );
	}
	if( AKRBuildableWall* const Wall = Cast<AKRBuildableWall>( Actor ) )
	{
		SnapOutOfWall( *Wall, hitResult );
		return true;
	}
	if( AKRBuildableRailroadTrack* const Track = Cast<AKRBuildableRailroadTrack>( Actor ) )
	{
		SnapUnderTrack( *Track, hitResult.Location );
		return true;
	}
	return Super::TrySnapToActor( hitResult );
}

void AKRPillarHologram::StandOn( const FVector& foot, const FQuat& rotation )
{
	// The origin of a pillar lies in the middle of its height, so a pillar of 400 is moved 200
	// along its own up axis, which may be tilted.
	SetActorLocationAndRotation( foot + rotation.GetUpVector() * ( mPillarSize.Z * 0.5 ), rotation );
}

bool AKRPillarHologram::TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult )
{
	using namespace KRArchitectureGeometry;

	const FFoundationSideNormal Face = FHologramHelpers::FindHitSide( foundation, hitResult );
	// A foundation can forbid attachments on single sides. Such a hit, or one with no recognisable
	// side, marks the placement as invalid.
	if( Face.Side == EFoundationSide::Invalid || foundation.mDisableAttachmentSnapOn.GetValueForSide( Face.Side ) )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
		return false;
	}
	mSnappedBuilding = &foundation;
	mIsSnappedToSurface = true;

	FVector Foot = hitResult.Location;
	FRotator OnFace = FRotator::ZeroRotator;
	SnapToFoundationSide( &foundation, Face.LocalNormal, EAxis::X, Foot, OnFace );

	const FVector Outwards = OnFace.Vector();
	const FVector Up = foundation.GetActorUpVector();
	// Starts from zero instead of the current rotation, so the scrolled angle doesn't add up from
	// one aim to the next.
	const float Angle = ApplyScrollRotationTo( 0.f );
	const bool IsOnTopOrBottom = FMath::Abs( Outwards | Up ) > RoughlyAlignedDot;
	// On the top or bottom, the pillar takes its heading from the foundation. On a side face that
	// forward vector could run along the pillar's own axis and give no heading, so the
	// foundation's up vector is used there and turned about the face normal.
	const FVector Forward = IsOnTopOrBottom ? foundation.GetActorForwardVector().RotateAngleAxis( Angle, Up ) : Up.RotateAngleAxis( Angle, Outwards );
	StandOn( Foot, MakeUpright( Outwards, Forward ) );
	return true;
}

void AKRPillarHologram::SnapOutOfWall( AKRBuildableWall& wall, const FHitResult& hitResult )
{
	mSnappedBuilding = &wall;
	mIsSnappedToSurface = true;

	// The angle is rounded once more because wrapping it can take it off the steps.
	const float Angle = FMath::GridSnap( ApplyScrollRotationTo( 0.f ), static_cast<float>( GetRotationStep() ) );

	FVector Foot = hitResult.Location;
	FRotator Rotation = FRotator::ZeroRotator;
	// Foot and Rotation are passed on to StandOn, which moves the pillar out from the wall by half
	// its height.
	SnapToWall( &wall, hitResult.TraceStart - hitResult.Location, hitResult.Location, EAxis::Z, FVector::ZeroVector, Angle, Foot, Rotation );
	StandOn( Foot, Rotation.Quaternion() );
}

void AKRPillarHologram::SnapUnderTrack( AKRBuildableRailroadTrack& track, const FVector& aim )
{
	mSnappedBuilding = &track;
	mIsSnappedToTrack = true;

	FVector Top, Direction;
	track.FindTrackPositionClosestToWorldLocation( aim ).GetWorldLocationAndDirection( Top, Direction );
	// Dropping the vertical part of the direction keeps the pillar plumb below a sloping track.
	const FVector Forward = Direction.GetSafeNormal2D().RotateAngleAxis( ApplyScrollRotationTo( 0.f ), FVector::UpVector );
	// StandOn expects the foot, so the full height is taken off. With the track at 1000 and a
	// pillar of 400, the foot lies at 600, the centre at 800 and the top at 1000, right at the
	// track.
	StandOn( Top - FVector::UpVector * mPillarSize.Z, KRArchitectureGeometry::MakeUpright( FVector::UpVector, Forward ) );
}

void AKRPillarHologram::FilterAttachmentPoints( TArray<const FKRAttachmentPoint*>& points, AKRBuildable* buildable, const FHitResult& hitResult ) const
{
	Super::FilterAttachmentPoints( points, buildable, hitResult );
	const AKRBuildablePillar* const Pillar = Cast<AKRBuildablePillar>( buildable );
	// For other buildables, or without a real hit, the points stay as the base class left them.
	if( !Pillar || !hitResult.IsValidBlockingHit() )
	{
		return;
	}

	const FTransform Frame = Pillar->GetActorTransform();
	const auto GetFacing = []( const FKRAttachmentPoint* point ) { return point->RelativeTransform.GetRotation().GetForwardVector(); };
	if( mSnapToGuideLines )
	{
		// Attachment points are relative to the pillar, so the hit normal is brought into its
		// space before comparing. With guide lines on, only points that face roughly the same way
		// as the face that was hit remain.
		const FVector Normal = Frame.InverseTransformVector( hitResult.Normal );
		points.RemoveAll( [ & ]( const FKRAttachmentPoint* point ) { return ( GetFacing( point ) | Normal ) <= KRArchitectureGeometry::RoughlyAlignedDot; } );
	}
	else if( FMath::Abs( Frame.InverseTransformPosition( hitResult.Location ).Z ) > mForceVerticalSnapThreshold * Pillar->GetSize().Z * 0.5 )
	{
		constexpr double EndPointRise = 0.9;
		// Near either end only the end points remain, those that face almost straight along the
		// axis. For a pillar of 400 and a threshold of 0.8, this begins 0.8 * 200 = 160 from the
		// middle; closer to the middle no point is removed here.
		points.RemoveAll( [ & ]( const FKRAttachmentPoint* point ) { return FMath::Abs( GetFacing( point ).Z ) <= EndPointRise; } );
	}
}

void AKRPillarHologram::CreateAttachmentPointTransform(
	FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint, const FKRAttachmentPoint& ownPoint )
{
	constexpr double SlideStep = 50.0;

	Super::CreateAttachmentPointTransform( out_transform, hitResult, buildable, targetPoint, ownPoint );
	if( mSnapToGuideLines && buildable->IsA<AKRBuildablePillar>() && FMath::IsNearlyZero( targetPoint.RelativeTransform.GetRotation().GetForwardVector().Z ) )
	{
		const double AimedHeight = buildable->GetActorTransform().InverseTransformPosition( hitResult.Location ).Z;
		// A point on the side of a pillar slides along its height with the aim, measured from the
		// middle and rounded to steps of 50. An aim at 130 moves the new pillar by 150.
		out_transform.AddToTranslation( buildable->GetActorUpVector() * FMath::GridSnap( AimedHeight, SlideStep ) );
	}
}

void AKRPillarHologram::AdjustForGround( FVector& out_location, FRotator& out_rotation )
{
	Super::AdjustForGround( out_location, out_rotation );
	if( mSnappedBuilding )
	{
		// Turns a foot position into the centre, as StandOn does. Without a snapped building, the
		// location from the base class is kept.
		out_location += out_rotation.RotateVector( FVector::UpVector ) * ( mPillarSize.Z * 0.5 );
	}
}

// --- Zoop ---

void AKRPillarHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBuildModeZoop )
	{
		out_buildModes.Add( mBuildModeZoop );
	}
}

bool AKRPillarHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	// True means that no further step follows: the zoop is already running, the hologram cannot be
	// zooped, or another build mode is chosen. False keeps the hologram for a second step.
	if( IsZooping() || !CanBeZooped() || !IsCurrentBuildMode( mBuildModeZoop ) )
	{
		return true;
	}
	mZoopStartLocation = GetActorLocation();
	mIsChanged = true;
	mBuildStep = EPillarHologramBuildStep::PHBS_Zoop;
	return false;
}

void AKRPillarHologram::OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode )
{
	if( IsZooping() && buildMode.Get() != mBuildModeZoop.Get() )
	{
		// Leaving the zoop mode midway shrinks the column back to one pillar before the placement
		// step returns.
		SetCurrentZoop( 0 );
		mBuildStep = EPillarHologramBuildStep::PHBS_Placement;
		mIsChanged = false;
	}
}

void AKRPillarHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	if( !IsZooping() )
	{
		Super::SetHologramLocationAndRotation( hitResult );
		return;
	}

	// If the building is destroyed during the zoop, its limit on the direction falls away with it.
	if( !IsValid( mSnappedBuilding ) )
	{
		mIsSnappedToSurface = false;
		mIsSnappedToTrack = false;
	}
	// A pillar on a surface grows only away from it, one below a track only downwards. The clamp
	// works on the fraction, so a huge aim cannot overflow the integer. With a limit of 9, an aim
	// of 3.6 gives 4, 25 gives 9, and -2.3 on a surface gives 0.
	const double Zoop = FMath::Clamp<double>( FindAimedZoop( hitResult ), mIsSnappedToSurface ? 0 : -mMaxZoop, mIsSnappedToTrack ? 0 : mMaxZoop );
	SetCurrentZoop( FMath::RoundToInt32( Zoop ) );
}

double AKRPillarHologram::FindAimedZoop( const FHitResult& hitResult ) const
{
	using namespace KRArchitectureGeometry;

	// The aim is read on the plane that holds the column and faces the player.
	const FVector Eye = hitResult.TraceStart;
	const FVector End = GetEndOfZoopAim( hitResult );
	const FVector Normal = MakeUpright( GetActorUpVector(), End - Eye ).GetForwardVector();
	const TOptional<FVector> Crossing = FindPlaneCrossing( Eye, End, mZoopStartLocation, Normal );

	const bool IsStopped = hitResult.IsValidBlockingHit();
	const FVector Stop = FVector::PointPlaneProject( IsStopped ? hitResult.Location : hitResult.TraceEnd, mZoopStartLocation, Normal );
	// The crossing with the plane is preferred. The projected stop replaces it if the aim never
	// meets the plane, or if something solid is hit nearer to the eye than the crossing.
	const bool UsesStop = !Crossing || ( IsStopped && FVector::DistSquared( Eye, Stop ) < FVector::DistSquared( Eye, *Crossing ) );

	// Measured along the pillar's own axis, so a tilted column counts its length and not its rise.
	// A distance of 1000 with pillars of 400 gives 2.5.
	const double Height = GetActorTransform().InverseTransformVector( ( UsesStop ? Stop : *Crossing ) - mZoopStartLocation ).Z;
	return mPillarSize.Z > 0.0 ? Height / mPillarSize.Z : 0.0;
}

void AKRPillarHologram::SetCurrentZoop( int32 zoop )
{
	if( zoop != mCurrentZoop )
	{
		mCurrentZoop = zoop;
		// Replication calls this only on receiving clients, so the side that changes the value
		// calls it by hand. The comparison above avoids rebuilding the preview while the count
		// stays the same.
		OnRep_CurrentZoop();
	}
}

void AKRPillarHologram::OnRep_CurrentZoop()
{
	// The count can arrive before BeginPlay has found the mesh. BeginPlay calls this again on a
	// client once the mesh is known.
	if( !mMeshComponent )
	{
		return;
	}

	mInstancedMeshComponent->ClearInstances();
	for( const int32 Number : GetZoopSteps( mCurrentZoop ) )
	{
		// The mesh keeps its own offset and is then shifted along the hologram's up axis. With a
		// height of 400, step -2 lies 800 below the start.
		mInstancedMeshComponent->AddInstance( mMeshComponent->GetRelativeTransform() * FTransform( FVector::UpVector * ( mPillarSize.Z * Number ) ) );
	}
	if( UKRBuildGunStateBuild* const BuildState = GetOwningBuildState() )
	{
		BuildState->OnZoopUpdated(
			static_cast<float>( mCurrentZoop ), static_cast<float>( mMaxZoop ), GetActorLocation() + GetOffsetAlongAxis( mCurrentZoop ) );
	}
}

void AKRPillarHologram::LimitConstructMessageValues()
{
	Super::LimitConstructMessageValues();
	// The count decides how many pillars are built, so a received one is bounded in both
	// directions. The Max keeps a negative setting from turning the range of the clamp round.
	const int32 Limit = FMath::Max( mMaxZoop, 0 );
	mCurrentZoop = FMath::Clamp( mCurrentZoop, -Limit, Limit );
}

// --- Checks and construction ---

void AKRPillarHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// Without a height, all the pillars of a column would fall on the same spot.
	if( mPillarSize.Z <= 0.0 )
	{
		AddConstructDisqualifier( UKRCDInvalidPlacement::StaticClass() );
	}
	for( const int32 Number : GetZoopSteps( mCurrentZoop ) )
	{
		// Every step is checked at its own offset, so one blocked pillar is enough to affect the
		// whole column.
		CheckClearance( GetOffsetAlongAxis( Number ) );
	}
}

bool AKRPillarHologram::CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const
{
	// Half a step along the axis leads from the centre to the top end, so both of these points
	// must lie inside the designer.
	return designer->IsLocationInsideDesigner( GetActorLocation() ) && designer->IsLocationInsideDesigner( GetActorLocation() + GetOffsetAlongAxis( 0.5 ) );
}

bool AKRPillarHologram::IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const
{
	const auto IsParallel = [ & ]( EAxis::Type axis )
	{ return FMath::Abs( KRArchitectureGeometry::GetAxisDot( *this, axis, *actor, axis ) ) > KRArchitectureGeometry::AlignedDot; };
	// Absolute values make a pillar that is upside down or turned by half a turn count as the
	// same. After a quarter turn neither X nor Y is parallel to its counterpart, so the two count
	// as different.
	return Cast<AKRBuildablePillar>( actor ) && Super::IsHologramIdenticalToActor( actor, hologramLocationOffset ) && IsParallel( EAxis::Z )
		&& ( IsParallel( EAxis::X ) || IsParallel( EAxis::Y ) );
}

AActor* AKRPillarHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const FirstPillar = Super::Construct( out_children, constructionID );
	// Taken once before the loop, so that every offset counts from the same point.
	const FVector Start = GetActorLocation();
	for( const int32 Number : GetZoopSteps( mCurrentZoop ) )
	{
		// The base class has built the first pillar, which is returned. The others are reported
		// through out_children.
		ConstructCopyAt( Start + GetOffsetAlongAxis( Number ), out_children );
	}
	return FirstPillar;
}

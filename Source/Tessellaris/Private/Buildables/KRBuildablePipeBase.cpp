/*
 * Builds a pipe from the points in mSplineData, from which the spline component, collision boxes,
 * connections, clearance and mesh instances are derived. BeginPlay runs that chain, and the
 * clearance query can fill the spline component earlier if it is asked first. End 0 is the start
 * and end 1 the finish, and the same index picks a connection and its snapped passthrough. The
 * points and the passthroughs are replicated, while clients derive the rest for themselves. Once
 * it is shown, the pipe replaces its instances when its skin changes.
 */
#include "Buildables/KRBuildablePipeBase.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRSplineShape.h"
#include "Hologram/KRPipelineHologram.h"
#include "InstancedSplineMeshComponent.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Materials/MaterialInterface.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeBase )

const FVector AKRBuildablePipeBase::COLLISION_EXTENT( 40.0, 80.0, 80.0 );
const FVector AKRBuildablePipeBase::COLLISION_OFFSET( 0.0, 0.0, 0.0 );

AKRBuildablePipeBase::AKRBuildablePipeBase()
{
	mHologramClass = AKRPipelineHologram::StaticClass();

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	mSplineComponent->SetupAttachment( RootComponent );
	mSplineComponent->ClearSplinePointsData();

	mInstancedSplineMeshComponent = CreateDefaultSubobject<UInstancedSplineMeshComponent>( TEXT( "InstancedSplineMeshComponent" ) );
	mInstancedSplineMeshComponent->SetMobility( EComponentMobility::Static );
	mInstancedSplineMeshComponent->SetupAttachment( RootComponent );
}

void AKRBuildablePipeBase::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBuildablePipeBase, mSplineData );
	DOREPLIFETIME( AKRBuildablePipeBase, mSnappedPassthroughs );
}

void AKRBuildablePipeBase::BeginPlay()
{
	// The steps build on each other: the points must be complete before the spline component is
	// filled, and the collision boxes are laid along that component. SetupConnections reads the
	// points and passthroughs, so both must be in place by then.
	mSnappedPassthroughs.SetNum( 2 );
	KRSplineShape::EnsureTwoPoints( *this, mSplineData );
	PopulateSplineComponentFromSplinePointsData();

	constexpr float CollisionProbeStep = 80.f;
	for( UBoxComponent* const Box : UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithVariableSteps<UBoxComponent>(
			 mSplineComponent, COLLISION_EXTENT, CollisionProbeStep, COLLISION_OFFSET, TEXT( "ConveyorSpline" ) ) )
	{
		Box->SetPhysMaterialOverride( PhysicalMaterial );
	}
	SetupConnections();

	Super::BeginPlay();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRBuildablePipeBase::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	Super::EndPlay( endPlayReason );
}

void AKRBuildablePipeBase::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	Super::PostSerializedFromBlueprint( isBlueprintWorld );
	UnrotateForBlueprintPlaced();
	// In a blueprint world the connections are placed here, from points that already contain the
	// rotation.
	if( isBlueprintWorld )
	{
		SetupConnections();
	}
}

void AKRBuildablePipeBase::UnrotateForBlueprintPlaced() { KRSplineShape::BakeRotationIntoPoints( *RootComponent, mSplineData ); }

void AKRBuildablePipeBase::Upgrade_Implementation( AActor* newActor )
{
	Super::Upgrade_Implementation( newActor );
	if( AKRBuildablePipeBase* const NewPipe = Cast<AKRBuildablePipeBase>( newActor ) )
	{
		for( const int32 End : { 0, 1 } )
		{
			// The passthrough is handed over before the old slot is cleared. If the old pipe still
			// held it, Dismantle_Implementation would tell a passthrough that now serves the new
			// pipe that its pipe is gone.
			NewPipe->SetSnappedPassthrough( End, GetSnappedPassthrough( End ) );
			SetSnappedPassthrough( End, nullptr );
		}
	}
}

void AKRBuildablePipeBase::Dismantle_Implementation()
{
	// Passthroughs are told before the parent dismantles the pipe. Those already handed to another
	// pipe read as null here and hear nothing.
	for( const int32 End : { 0, 1 } )
	{
		if( AKRBuildablePassthrough* const Passthrough = GetSnappedPassthrough( End ) )
		{
			Passthrough->OnAttachedBuildableDismantled( this );
		}
	}
	Super::Dismantle_Implementation();
}

AKRBuildablePassthrough* AKRBuildablePipeBase::GetSnappedPassthrough( int32 end ) const
{
	// Yields null for an index out of range, an empty slot and an actor that is being destroyed,
	// so callers need a single null check. It also covers the time before BeginPlay, when the
	// array may still be empty.
	return mSnappedPassthroughs.IsValidIndex( end ) && IsValid( mSnappedPassthroughs[ end ] ) ? mSnappedPassthroughs[ end ].Get() : nullptr;
}

void AKRBuildablePipeBase::SetSnappedPassthrough( int32 end, AKRBuildablePassthrough* passthrough )
{
	// A replacement pipe gets its passthroughs before it begins play, so the two slots have to be
	// made here as well. The end must be 0 or 1.
	mSnappedPassthroughs.SetNum( 2 );
	mSnappedPassthroughs[ end ] = passthrough;
}

UClass* AKRBuildablePipeBase::GetConnectionType_Implementation() { return UKRPipeConnectionComponentBase::StaticClass(); }

void AKRBuildablePipeBase::GainedSignificance_Native()
{
	// The flag keeps a repeated notification from raising the event again.
	if( !mIsSignificant )
	{
		IKRSignificanceInterface::Execute_GainedSignificance( this );
	}
}

void AKRBuildablePipeBase::LostSignificance_Native()
{
	if( mIsSignificant )
	{
		IKRSignificanceInterface::Execute_LostSignificance( this );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Shape

UKRConnectionComponent* AKRBuildablePipeBase::GetSplineConnection0() const { return mConnection0; }

UKRConnectionComponent* AKRBuildablePipeBase::GetSplineConnection1() const { return mConnection1; }

void AKRBuildablePipeBase::GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const
{
	out_location = mSplineComponent->GetWorldLocationAtDistanceAlongSpline( offset );
	out_direction = mSplineComponent->GetWorldDirectionAtDistanceAlongSpline( offset );
}

/** Returns the normal of the bend from a over b to c; zero if the cosine between its two legs is not below maxCosine in size. */
static FVector GetPipeBendNormal( const FVector& a, const FVector& b, const FVector& c, float maxCosine )
{
	// Two equal points give a zero leg and so a zero normal, although the cosine test passes. The
	// limit of 0.99 ignores bends under about 8 degrees, and 0.91 those under about 24.
	const FVector In = ( b - a ).GetSafeNormal();
	const FVector Out = ( c - b ).GetSafeNormal();
	return FMath::Abs( static_cast<float>( In | Out ) ) < maxCosine ? ( In ^ Out ).GetSafeNormal() : FVector::ZeroVector;
}

// Looks for an up vector in order of preference: the summed bends of the points, the bend of the
// curve itself, the up vector of a connection that does not run along the pipe, and last a fixed
// diagonal. The result is in local space and its sign is arbitrary, which the caller settles.
FVector AKRBuildablePipeBase::FindSplineUpVector() const
{
	FVector NormalSum = FVector::ZeroVector;
	for( int32 Index = 2; Index < mSplineData.Num(); ++Index )
	{
		const FVector Normal = GetPipeBendNormal( mSplineData[ Index - 2 ].Location, mSplineData[ Index - 1 ].Location, mSplineData[ Index ].Location, 0.99f );
		// Opposite bends have opposite normals and would cancel out. In an S-shaped pipe with
		// normals (0,0,1) and (0,0,-1), the second is flipped and the sum becomes (0,0,2). The
		// first normal meets a zero sum and keeps its sign.
		NormalSum += ( Normal | NormalSum ) < 0.0 ? -Normal : Normal;
	}
	if( !NormalSum.IsZero() )
	{
		return NormalSum.GetSafeNormal();
	}

	// The points lie on a line, but the tangents may still bend the pipe.
	const auto LocationAt = [ this ]( float share )
	{ return mSplineComponent->GetLocationAtDistanceAlongSpline( share * mLength, ESplineCoordinateSpace::Local ); };
	// Start, middle and end of the curve stand in for three points. They are found through
	// mLength, which must therefore be up to date.
	const FVector Normal = GetPipeBendNormal( LocationAt( 0.f ), LocationAt( 0.5f ), LocationAt( 1.f ), 0.91f );
	if( !Normal.IsZero() )
	{
		return Normal;
	}
	const FVector Direction = ( LocationAt( 0.5f ) - LocationAt( 0.f ) ).GetSafeNormal();
	for( const int32 End : { 0, 1 } )
	{
		const FVector Up = GetConnectionAt( End )->GetUpVector();
		// An up vector within about 26 degrees of the pipe's direction says little about its roll,
		// so the other end is tried next.
		if( FMath::Abs( Up | Direction ) < 0.9 )
		{
			return Up;
		}
	}
	return FVector( 0.5, -0.5, 0.0 );
}

void AKRBuildablePipeBase::PopulateSplineComponentFromSplinePointsData()
{
	// Subclasses create the connections in their constructors. They are needed here because
	// FindSplineUpVector may fall back on their up vectors.
	check( mConnection0 && mConnection1 );
	IKRSplineBuildableInterface::PopulateSplineComponentFromSplinePointsData();
	// Must be set before the search for the up vector, which samples the spline by shares of this
	// length.
	mLength = mSplineComponent->GetSplineLength();

	FVector Up = FindSplineUpVector();
	// A normal and its opposite describe the same bend, so the one that points upwards is chosen.
	// At a height of exactly 0 the sign stays as found.
	if( Up.Z < 0.0 )
	{
		Up = -Up;
	}
	// GetAbs lets (-1,0,0) match as well as (1,0,0). Both are replaced by roughly
	// (0.707,-0.707,0).
	if( Up.GetAbs().Equals( FVector::ForwardVector ) )
	{
		Up = FVector( 0.5, -0.5, 0.0 ).GetSafeNormal();
	}
	mSplineComponent->SetDefaultUpVector( Up, ESplineCoordinateSpace::Local );
}

// Moves each connection to its end of the pipe and turns it outwards. It can be repeated, as
// happens when passthroughs arrive by replication, and does nothing while connections or points
// are missing.
void AKRBuildablePipeBase::SetupConnections()
{
	if( !mConnection0 || !mConnection1 || mSplineData.IsEmpty() )
	{
		return;
	}
	for( const int32 End : { 0, 1 } )
	{
		const FSplinePointData& Point = End == 0 ? mSplineData[ 0 ] : mSplineData.Last();
		// Tangents run from start to end, so the one at the start is reversed to face out of the
		// pipe. For a straight pipe along +X, connection 0 faces -X and connection 1 faces +X.
		const FVector Outwards = End == 0 ? -Point.LeaveTangent : Point.ArriveTangent;
		const AKRBuildablePassthrough* const Passthrough = GetSnappedPassthrough( End );
		// At a passthrough the connection sits at that actor's location instead of the pipe's end
		// point. The location is in world space and has to be brought into the pipe's own space,
		// as the connection is placed relatively.
		const FVector Location = Passthrough ? GetActorTransform().InverseTransformPosition( Passthrough->GetActorLocation() ) : Point.Location;

		// A static component can only be moved while it is not registered.
		UKRPipeConnectionComponentBase* const Connection = GetConnectionAt( End );
		// This can run before the component was registered for the first time or long after, so
		// the state is tested first.
		if( Connection->IsRegistered() )
		{
			Connection->UnregisterComponent();
		}
		Connection->SetRelativeLocationAndRotation( Location, Outwards.ToOrientationQuat() );
		Connection->SetPipeConnectionType( EPipeConnectionType::PCT_ANY );
		Connection->RegisterComponent();
		if( Passthrough )
		{
			Connection->SetDisallowSnappingTo( true );
		}
	}
}

void AKRBuildablePipeBase::OnRep_SnappedPassthroughs()
{
	// Before that, BeginPlay will place the connections itself and will find the replicated
	// passthroughs already there.
	if( HasActorBegunPlay() )
	{
		SetupConnections();
	}
}

void AKRBuildablePipeBase::CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints,
	const FTransform& transform, TArray<FKRClearanceData>& out_clearanceData, float maxDistance )
{
	KRSplineShape::AppendClearance( splineComponent, splinePoints, transform, FVector2D( 75.0, 75.0 ), maxDistance, out_clearanceData );
}

void AKRBuildablePipeBase::GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const
{
	// Clearance may be asked for before BeginPlay, when the spline component is still empty.
	if( !HasActorBegunPlay() && !mSplineData.IsEmpty() )
	{
		// The component only mirrors mSplineData, so filling it early changes nothing about the pipe.
		const_cast<AKRBuildablePipeBase*>( this )->PopulateSplineComponentFromSplinePointsData();
	}
	CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), out_data );
}

void AKRBuildablePipeBase::GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const
{
	Super::GetClearanceData_Implementation( out_data );
	// Generated on the first request and then reused, so a later change to the points does not
	// show up here unless the cache is emptied. An empty result is not remembered as such and is
	// generated again on the next call.
	if( mCachedClearanceData.IsEmpty() )
	{
		GenerateCachedClearanceData( mCachedClearanceData );
	}
	out_data.Append( mCachedClearanceData );
}

// ---------------------------------------------------------------------------------------------------------------------
// Visuals

TArray<FInstanceData> AKRBuildablePipeBase::SetupAbstractInstances( const FFactoryCustomizationData& customizationData ) const
{
	FInstanceData Template;
	Template.StaticMesh = mMesh;
	Template.NumCustomDataFloats = 34;
	Template.MaxScalableDrawDistance = 50000.f;
	Template.OverridenMaterials = KRSplineShape::CollectSkinMaterials( mFactorySkinClass, customizationData.SkinDesc );
	// Without materials from the skin, the pipe's own material is the override.
	if( Template.OverridenMaterials.IsEmpty() )
	{
		Template.OverridenMaterials.Add( mSplineMeshMaterial );
	}
	return KRSplineShape::MakeInstances( *mSplineComponent, mMeshLength, Template, 2.f );
}

void AKRBuildablePipeBase::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	// Works on a copy because the skin flag is cleared below. The parent then sees the skin as
	// dealt with and handles only the rest of the customization.
	FFactoryCustomizationData Data = customizationData;
	if( Data.NeedsSkinUpdate )
	{
		// A pipe that has not begun play, or is dismantled, has no instances to replace.
		if( !mInstanceHandles.IsEmpty() && Data.SkinDesc.Get() != mLastAppliedSkin.Get() )
		{
			RemoveInstances();
			// The instances are built from the incoming data, which holds the new skin, rather
			// than from what the pipe has stored.
			KRSplineShape::AddInstances( *this, SetupAbstractInstances( Data ), mInstanceHandles, mIsPlayingBuildEffect );
		}
		// Noted even if there was nothing to replace, so the same skin arriving again causes no
		// rebuild.
		mLastAppliedSkin = Data.SkinDesc;
		Data.NeedsSkinUpdate = false;
	}
	Super::ApplyCustomizationData_Native( Data );
}

void AKRBuildablePipeBase::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	// A null skin leaves the present instances as they are.
	if( skin )
	{
		RemoveInstances();
		SetupInstances( mIsPlayingBuildEffect );
	}
}

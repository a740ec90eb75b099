/*
 * Shapes a conveyor belt along a spline and supplies what depends on that shape: collision, ports,
 * clearance, carrying speed, sound and item positions. The points in mSplineData are the source,
 * and the spline component is filled from them before anything is measured on it. BeginPlay
 * therefore builds in a fixed order, from points to spline to length and collision, then the
 * visibility mesh and the ports. Sound comes and goes with significance, while skins are applied
 * by replacing the belt's mesh instances.
 */
#include "Buildables/KRBuildableConveyorBelt.h"

#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"
#include "Buildables/KRSplineShape.h"
#include "Conveyors/KRConveyorBeltVisibilityMesh.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRConveyorBeltHologram.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRLogCategories.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "Rendering/KRSplineMeshGenerationLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableConveyorBelt )

const FVector AKRBuildableConveyorBelt::COLLISION_EXTENT( 80.0, 80.0, 15.0 );
const FVector AKRBuildableConveyorBelt::COLLISION_OFFSET( 0.0, 0.0, 0.0 );

AKRBuildableConveyorBelt::AKRBuildableConveyorBelt()
{
	mHologramClass = AKRConveyorBeltHologram::StaticClass();

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	mSplineComponent->SetupAttachment( RootComponent );
	// A new spline component comes with default points. They are cleared so that only points from
	// mSplineData ever shape the belt.
	mSplineComponent->ClearSplinePointsData();

	mVisibilityMeshComponent = CreateDefaultSubobject<UKRConveyorBeltVisibilityMesh>( TEXT( "VisibilityMesh" ) );
	mVisibilityMeshComponent->SetCachedMaxDrawDistance( 100000.f );
	mVisibilityMeshComponent->SetupAttachment( RootComponent );
}

void AKRBuildableConveyorBelt::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Sent only when the belt first replicates. Later changes to the points would not reach
	// clients, so a new shape needs a new belt, as Respline makes.
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorBelt, mSplineData, COND_InitialOnly );
}

void AKRBuildableConveyorBelt::BeginPlay()
{
	// Has to come first, since the length, the collision boxes and the bounds below all rely on a
	// usable spline.
	KRSplineShape::EnsureTwoPoints( *this, mSplineData );
	PopulateSplineComponentFromSplinePointsData();
	mLength = mSplineComponent->GetSplineLength();

	constexpr float CollisionProbeStep = 160.f;
	for( UBoxComponent* const Box : UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithVariableSteps<UBoxComponent>(
			 mSplineComponent, COLLISION_EXTENT, CollisionProbeStep, COLLISION_OFFSET, TEXT( "ConveyorSpline" ) ) )
	{
		Box->SetPhysMaterialOverride( PhysicalMaterial );
	}

	// The spline, the length and the collision are ready before the base class begins play.
	Super::BeginPlay();

	UpdateVisibilityMesh();
	SetupConnections();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRBuildableConveyorBelt::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// Other reasons for ending play, such as a level being unloaded, leave the significance entry
	// alone.
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableConveyorBelt::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	Super::PostSerializedFromBlueprint( isBlueprintWorld );

	// Must precede SetupConnections, which takes the places and directions of the ports from these
	// points.
	KRSplineShape::BakeRotationIntoPoints( *RootComponent, mSplineData );
	if( isBlueprintWorld )
	{
		SetupConnections();
	}
}

// The base class checks first, and its message is kept if it fails. A belt needs one port for each
// end, so any number but two is refused.
bool AKRBuildableConveyorBelt::VerifyDefaults( FString& out_message )
{
	if( !Super::VerifyDefaults( out_message ) )
	{
		return false;
	}
	const int32 NumPorts = GetNumFactoryConnections();
	if( NumPorts != 2 )
	{
		out_message = FString::Printf( TEXT( "There must be exactly 2 factory connection components on a spline, found %i." ), NumPorts );
		return false;
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Shape

UKRConnectionComponent* AKRBuildableConveyorBelt::GetSplineConnection0() const { return mConnection0; }

UKRConnectionComponent* AKRBuildableConveyorBelt::GetSplineConnection1() const { return mConnection1; }

// Port 0 is the input at the first point and port 1 the output at the last, so items travel along
// the spline from start to end. Ports that are already registered are skipped, which allows
// repeated calls.
void AKRBuildableConveyorBelt::SetupConnections()
{
	mConnection0->SetDirection( EFactoryConnectionDirection::FCD_INPUT );
	mConnection1->SetDirection( EFactoryConnectionDirection::FCD_OUTPUT );
	if( !mSplineData.IsEmpty() )
	{
		// Both ports face away from the belt.
		mConnection0->SetRelativeLocationAndRotation( mSplineData[ 0 ].Location, ( -mSplineData[ 0 ].LeaveTangent ).ToOrientationQuat() );
		// The tangents point along the travel direction, so only the first is negated. On a belt
		// running along +X, port 0 looks towards -X and port 1 towards +X.
		mConnection1->SetRelativeLocationAndRotation( mSplineData.Last().Location, mSplineData.Last().ArriveTangent.ToOrientationQuat() );
	}
	for( UKRFactoryConnectionComponent* const Port : { mConnection0.Get(), mConnection1.Get() } )
	{
		if( !Port->IsRegistered() )
		{
			Port->RegisterComponent();
		}
	}
}

float AKRBuildableConveyorBelt::FindOffsetClosestToLocation( const FVector& location ) const
{
	return mSplineComponent->FindDistanceClosestToWorldLocation( location );
}

void AKRBuildableConveyorBelt::GetLocationAndDirectionAtOffset( float offset, FVector& out_location, FVector& out_direction ) const
{
	out_location = mSplineComponent->GetWorldLocationAtDistanceAlongSpline( offset );
	out_direction = mSplineComponent->GetWorldDirectionAtDistanceAlongSpline( offset );
}

// Carries an actor along the spline direction nearest to it, at belt speed. Beside the moving
// surface it gets no velocity.
FVector AKRBuildableConveyorBelt::GetVelocityForBase( const AActor* basedActor, const UPrimitiveComponent* baseComponent ) const
{
	check( basedActor );
	constexpr double HalfWidthOfMovingSurface = 70.0;
	FVector Location, Direction;
	GetLocationAndDirectionAtOffset( FindOffsetClosestToLocation( basedActor->GetActorLocation() ), Location, Direction );
	// Height is ignored and squares are compared. An actor 60 from the centre line gives 3600,
	// which is below 4900, so it is carried. At exactly 70 it is not.
	const bool IsCarried = FVector::DistSquared2D( Location, basedActor->GetActorLocation() ) < FMath::Square( HalfWidthOfMovingSurface );
	return IsCarried ? Direction * mSpeed : FVector::ZeroVector;
}

// Refunds appear at the point of the belt nearest to where the player aims, not at the actor's
// origin, which can be far away on a long belt.
FVector AKRBuildableConveyorBelt::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	out_radius = 150.f;
	return mSplineComponent->FindLocationClosestToWorldLocation( aimHitLocation, ESplineCoordinateSpace::World );
}

void AKRBuildableConveyorBelt::CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints,
	const FTransform& transform, TArray<FKRClearanceData>& out_clearanceData, float maxDistance )
{
	KRSplineShape::AppendClearance( splineComponent, splinePoints, transform, FVector2D( 79.0, 15.0 ), maxDistance, out_clearanceData );
}

void AKRBuildableConveyorBelt::GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const
{
	// Before BeginPlay the spline component may have no points yet, although the clearance is
	// calculated from it.
	if( !HasActorBegunPlay() && !mSplineData.IsEmpty() )
	{
		// The component only mirrors mSplineData, so filling it early changes nothing about the belt.
		const_cast<AKRBuildableConveyorBelt*>( this )->PopulateSplineComponentFromSplinePointsData();
	}
	CreateClearanceData( mSplineComponent, mSplineData, GetActorTransform(), out_data );
}

// ---------------------------------------------------------------------------------------------------------------------
// Significance and visuals

float AKRBuildableConveyorBelt::GetSignificanceRange()
{
	constexpr float LeastAudibleRange = 2000.f;
	const float AudibleRange = FMath::Max( mSplineAudioEvent ? mSplineAudioEvent->MaxAttenuationRadius * 1.05f : 0.f, LeastAudibleRange );
	return static_cast<float>( GetSplineBoundingBox().GetExtent().GetMax() ) + AudibleRange;
}

void AKRBuildableConveyorBelt::GainedSignificance_Implementation()
{
	Super::GainedSignificance_Implementation();
	// The component is created on the first gain only and is reused afterwards. LostSignificance
	// unregisters it without destroying it, so it may need registering again below.
	if( !IsValid( mSoundSplineComponent ) )
	{
		mSoundSplineComponent = NewObject<UKRSoundSplineComponent>( this );
		mSoundSplineComponent->SetupAttachment( mSplineComponent );
		mSoundSplineComponent->AkAudioEvent = mSplineAudioEvent;
		mSoundSplineComponent->SetEmitterInterval( 200.f );
	}
	if( !mSoundSplineComponent->IsRegistered() )
	{
		mSoundSplineComponent->RegisterComponent();
	}
	mSoundSplineComponent->Activate( true );
	mSoundSplineComponent->PostAssociatedAkEvent();
}

void AKRBuildableConveyorBelt::LostSignificance_Implementation()
{
	Super::LostSignificance_Implementation();
	if( IsValid( mSoundSplineComponent ) )
	{
		// The sound is stopped while the component is still registered.
		mSoundSplineComponent->Stop();
		mSoundSplineComponent->Deactivate();
		mSoundSplineComponent->UnregisterComponent();
	}
}

// Stretches the mesh over the bounds of the spline, so that its render time can stand for the
// whole belt. Needs a filled spline component.
void AKRBuildableConveyorBelt::UpdateVisibilityMesh()
{
	constexpr double MeshSize = 100.0;
	constexpr double Padding = 120.0;
	const FBoxSphereBounds SplineBounds = mSplineComponent->CalcLocalBounds();
	mVisibilityMeshComponent->SetRelativeLocation( SplineBounds.Origin );
	// BoxExtent is half the size, hence the factor of two. A straight belt with an extent of 400
	// along X gets a scale of (800 + 120) / 100 = 9.2 there and 1.2 across, which leaves 60 of
	// padding on each side. The padding also keeps a flat belt from being scaled to zero.
	mVisibilityMeshComponent->SetRelativeScale3D( ( 2.0 * SplineBounds.BoxExtent + FVector( Padding ) ) / MeshSize );
	mVisibilityMeshComponent->SetMobility( EComponentMobility::Static );
}

// Handles a skin change here, because a skin can bring other materials and the instances must be
// built anew. Anything else goes straight to the base class.
void AKRBuildableConveyorBelt::ApplyCustomizationData_Native( const FFactoryCustomizationData& customizationData )
{
	if( !customizationData.NeedsSkinUpdate )
	{
		Super::ApplyCustomizationData_Native( customizationData );
		return;
	}

	// Instances that do not exist yet get their skin when they are set up.
	if( !mInstanceHandles.IsEmpty() && customizationData.SkinDesc.Get() != mLastAppliedSkin.Get() )
	{
		// The old instances go first, because their handles are kept in the same array that
		// receives the new ones.
		RemoveInstances();
		KRSplineShape::AddInstances( *this, SetupAbstractInstances( customizationData ), mInstanceHandles, mIsPlayingBuildEffect );
	}
	// Remembered even if there are no instances yet. The comparison above then avoids rebuilding
	// for a skin that is already in place.
	mLastAppliedSkin = customizationData.SkinDesc;

	// The skin is dealt with at this point, so the base class gets a copy with the flag turned
	// off.
	FFactoryCustomizationData WithoutSkinUpdate = customizationData;
	WithoutSkinUpdate.NeedsSkinUpdate = false;
	Super::ApplyCustomizationData_Native( WithoutSkinUpdate );
}

void AKRBuildableConveyorBelt::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	// Without a skin the present instances stay.
	if( skin )
	{
		RemoveInstances();
		SetupInstances( mIsPlayingBuildEffect );
	}
}

// Takes the skin from the argument, not from the belt's stored data, so
// ApplyCustomizationData_Native can build instances before the new data reaches the base class.
TArray<FInstanceData> AKRBuildableConveyorBelt::SetupAbstractInstances( const FFactoryCustomizationData& customizationData ) const
{
	FInstanceData Template;
	Template.StaticMesh = mMesh;
	Template.MaxScalableDrawDistance = 50000.f;
	Template.OverridenMaterials = KRSplineShape::CollectSkinMaterials( mFactorySkinClass, customizationData.SkinDesc );
	return KRSplineShape::MakeInstances( *mSplineComponent, mMeshLength, Template, 1.f );
}

// Relative to the spline component, as the item instances and frozen meshes expect, not in world
// space.
FTransform AKRBuildableConveyorBelt::GetItemTransform( float offset ) const
{
	return FTransform( mSplineComponent->GetQuaternionAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ),
		mSplineComponent->GetLocationAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local ) );
}

const UPrimitiveComponent* AKRBuildableConveyorBelt::GetVisibilityMesh() const { return mVisibilityMeshComponent; }

// The item must be valid, which TickItemTransforms checks, because its class is used without a
// test.
void AKRBuildableConveyorBelt::TickSingleItemTransform( const FConveyorBeltItem& item, FItemInstanceCounts& counts )
{
	constexpr float CullDistance = 100000.f;
	const TSubclassOf<UKRItemDescriptor> ItemClass = item.Item.ItemClass;
	// The class name is the key, so all items of one class on this belt share a single instanced
	// component.
	PlaceItemInstance( ItemClass->GetFName(), UKRItemDescriptor::GetItemMesh( ItemClass ), CullDistance, GetItemTransform( item.Offset ), counts );
}

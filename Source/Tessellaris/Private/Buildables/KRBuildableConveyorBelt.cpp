#include "Buildables/KRBuildableConveyorBelt.h"

#include "AbstractInstanceManager.h"
#include "AkAudioEvent.h"
#include "Audio/KRSoundSplineComponent.h"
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

/** Returns all materials of a skin in their order; none if the belt does not have that skin. */
static TArray<TObjectPtr<UMaterialInterface>> CollectBeltSkinMaterials(
	TSubclassOf<UKRFactorySkinActorData> skinClass, TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	TArray<TObjectPtr<UMaterialInterface>> Materials;
	if( const FFactorySkinComponentGroup* const Group = skin && skinClass ? skinClass.GetDefaultObject()->mSkinToComponentGroupData.Find( skin ) : nullptr )
	{
		for( const FFactorySkinComponentData& Component : Group->mComponentData )
		{
			for( const FIndexToMaterialData& Element : Component.IndexToMaterialData )
			{
				Materials.Add( Element.Material );
			}
		}
	}
	return Materials;
}

AKRBuildableConveyorBelt::AKRBuildableConveyorBelt()
{
	mHologramClass = AKRConveyorBeltHologram::StaticClass();

	mSplineComponent = CreateDefaultSubobject<USplineComponent>( TEXT( "SplineComponent" ) );
	mSplineComponent->SetMobility( EComponentMobility::Static );
	mSplineComponent->SetupAttachment( RootComponent );
	mSplineComponent->ClearSplinePointsData();

	mVisibilityMeshComponent = CreateDefaultSubobject<UKRConveyorBeltVisibilityMesh>( TEXT( "VisibilityMesh" ) );
	mVisibilityMeshComponent->SetMobility( EComponentMobility::Movable );
	mVisibilityMeshComponent->SetCachedMaxDrawDistance( 100000.f );
	mVisibilityMeshComponent->SetupAttachment( RootComponent );
	mVisibilityMeshComponent->ComponentTags = { TEXT( "HologramIgnore" ), TEXT( "BuildEffectIgnore" ), TEXT( "OutlineIgnore" ) };
}

void AKRBuildableConveyorBelt::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME_CONDITION( AKRBuildableConveyorBelt, mSplineData, COND_InitialOnly );
}

void AKRBuildableConveyorBelt::BeginPlay()
{
	if( mSplineData.Num() < 2 )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s::BeginPlay, not enough spline points '%i', at least 2 is required, making up some new values." ), *GetName(),
			mSplineData.Num() );
		const FVector Tangent( 50.0, 0.0, 0.0 );
		mSplineData = { FSplinePointData( FVector::ZeroVector, Tangent ), FSplinePointData( FVector( 100.0, 0.0, 0.0 ), Tangent ) };
	}
	PopulateSplineComponentFromSplinePointsData();
	mLength = mSplineComponent->GetSplineLength();

	constexpr float CollisionProbeStep = 160.f;
	for( UBoxComponent* const Box : UKRSplineMeshGenerationLibrary::BuildSplineCollisionBoxesWithVariableSteps<UBoxComponent>(
			 mSplineComponent, COLLISION_EXTENT, CollisionProbeStep, COLLISION_OFFSET, TEXT( "ConveyorSpline" ) ) )
	{
		Box->SetPhysMaterialOverride( PhysicalMaterial );
	}

	Super::BeginPlay();

	UpdateVisibilityMesh();
	SetupConnections();
	UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
}

void AKRBuildableConveyorBelt::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	if( endPlayReason == EEndPlayReason::Destroyed )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
	Super::EndPlay( endPlayReason );
}

void AKRBuildableConveyorBelt::PostSerializedFromBlueprint( bool isBlueprintWorld )
{
	Super::PostSerializedFromBlueprint( isBlueprintWorld );

	// Belts stand unrotated, so the rotation of the blueprint goes into the points.
	const FQuat Rotation = RootComponent->GetComponentQuat();
	for( FSplinePointData& Point : mSplineData )
	{
		Point = FSplinePointData(
			Rotation.RotateVector( Point.Location ), Rotation.RotateVector( Point.ArriveTangent ), Rotation.RotateVector( Point.LeaveTangent ) );
	}

	// A static component can only be turned while it is not registered.
	RootComponent->UnregisterComponent();
	RootComponent->SetWorldRotation( FQuat::Identity );
	RootComponent->RegisterComponent();

	if( isBlueprintWorld )
	{
		SetupConnections();
	}
}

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

void AKRBuildableConveyorBelt::SetupConnections()
{
	mConnection0->SetDirection( EFactoryConnectionDirection::FCD_INPUT );
	mConnection1->SetDirection( EFactoryConnectionDirection::FCD_OUTPUT );
	if( !mSplineData.IsEmpty() )
	{
		// Both ports face away from the belt.
		mConnection0->SetRelativeLocationAndRotation( mSplineData[ 0 ].Location, ( -mSplineData[ 0 ].LeaveTangent ).ToOrientationQuat() );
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

FVector AKRBuildableConveyorBelt::GetVelocityForBase( const AActor* basedActor, const UPrimitiveComponent* baseComponent ) const
{
	check( basedActor );
	constexpr double HalfWidthOfMovingSurface = 70.0;
	FVector Location, Direction;
	GetLocationAndDirectionAtOffset( FindOffsetClosestToLocation( basedActor->GetActorLocation() ), Location, Direction );
	const bool IsCarried = FVector::DistSquared2D( Location, basedActor->GetActorLocation() ) < FMath::Square( HalfWidthOfMovingSurface );
	return IsCarried ? Direction * mSpeed : FVector::ZeroVector;
}

FVector AKRBuildableConveyorBelt::GetRefundSpawnLocationAndArea_Implementation( const FVector& aimHitLocation, float& out_radius ) const
{
	out_radius = 150.f;
	return mSplineComponent->FindLocationClosestToWorldLocation( aimHitLocation, ESplineCoordinateSpace::World );
}

void AKRBuildableConveyorBelt::CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints,
	const FTransform& transform, TArray<FKRClearanceData>& out_clearanceData, float maxDistance )
{
	if( splinePoints.Num() < 2 )
	{
		return;
	}
	constexpr float ProbeStep = 50.f;
	constexpr float Tolerance = 20.f;

	FVector Start = splinePoints[ 0 ].Location + transform.GetTranslation();
	float Distance = 0.f;
	for( bool HasMore = true; HasMore && ( maxDistance < 0.f || Distance < maxDistance ); )
	{
		FVector End;
		float EndDistance, Length;
		HasMore = UKRSplineMeshGenerationLibrary::GetNextDistanceExceedingTolerance(
			splineComponent, Start, Distance, ProbeStep, Tolerance, EndDistance, End, Length );

		const FVector Extent( 0.5 * Length, 79.0, 15.0 );
		const FTransform StretchToWorld( FRotationMatrix::MakeFromX( End - Start ).ToQuat(), 0.5 * ( Start + End ) );
		FKRClearanceData& Clearance = out_clearanceData.AddDefaulted_GetRef();
		Clearance.Type = EClearanceType::CT_Soft;
		Clearance.ClearanceBox = FBox( -Extent, Extent );
		Clearance.RelativeTransform = StretchToWorld.GetRelativeTransform( transform );
		Clearance.ExcludeForSnapping = true;

		Start = End;
		Distance = EndDistance;
	}
}

void AKRBuildableConveyorBelt::GenerateCachedClearanceData( TArray<FKRClearanceData>& out_data ) const
{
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
		mSoundSplineComponent->Stop();
		mSoundSplineComponent->Deactivate();
		mSoundSplineComponent->UnregisterComponent();
	}
}

void AKRBuildableConveyorBelt::UpdateVisibilityMesh()
{
	constexpr double MeshSize = 100.0;
	constexpr double Padding = 120.0;
	const FBoxSphereBounds SplineBounds = mSplineComponent->CalcLocalBounds();
	mVisibilityMeshComponent->SetRelativeLocation( SplineBounds.Origin );
	mVisibilityMeshComponent->SetRelativeScale3D( ( 2.0 * SplineBounds.BoxExtent + FVector( Padding ) ) / MeshSize );
	mVisibilityMeshComponent->SetMobility( EComponentMobility::Static );
}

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
		RemoveInstances();
		for( const FInstanceData& Instance : SetupAbstractInstances( customizationData ) )
		{
			FInstanceHandle* Handle = nullptr;
			AAbstractInstanceManager::SetInstanceFromDataStatic( this, GetActorTransform(), Instance, Handle );
			if( Handle )
			{
				mInstanceHandles.Add( Handle );
			}
		}
	}
	mLastAppliedSkin = customizationData.SkinDesc;

	FFactoryCustomizationData WithoutSkinUpdate = customizationData;
	WithoutSkinUpdate.NeedsSkinUpdate = false;
	Super::ApplyCustomizationData_Native( WithoutSkinUpdate );
}

void AKRBuildableConveyorBelt::OnSkinCustomizationApplied_Implementation( TSubclassOf<UKRFactoryCustomizationDescriptor_Skin> skin )
{
	if( skin )
	{
		RemoveInstances();
		SetupInstances( false );
	}
}

TArray<FInstanceData> AKRBuildableConveyorBelt::SetupAbstractInstances( const FFactoryCustomizationData& customizationData ) const
{
	// The first floats of an instance belong to the customization.
	constexpr int32 NumCustomizationFloats = 20;

	FInstanceData Template;
	Template.StaticMesh = mMesh;
	Template.MaxScalableDrawDistance = 50000.f;
	Template.OverridenMaterials = CollectBeltSkinMaterials( mFactorySkinClass, customizationData.SkinDesc );

	TArray<FInstanceData> Instances;
	for( const FSplineMeshPiece& Piece : UKRSplineMeshGenerationLibrary::DivideSplineEvenly( mSplineComponent, mMeshLength, ESplineCoordinateSpace::World ) )
	{
		FInstanceData& Instance = Instances.Add_GetRef( Template );
		Instance.RelativeTransform = FTransform( FRotationMatrix::MakeFromXZ( Piece.End - Piece.Start, FVector::UpVector ).ToQuat(),
			mSplineComponent->GetComponentTransform().InverseTransformPosition( Piece.Start ) );

		TArray<float>& Floats = Instance.DefaultPerInstanceCustomData;
		Floats.SetNumZeroed( NumCustomizationFloats );
		for( const FVector& Vector : { Piece.Start, Piece.StartTangent, Piece.End, Piece.EndTangent } )
		{
			Floats.Append( { static_cast<float>( Vector.X ), static_cast<float>( Vector.Y ), static_cast<float>( Vector.Z ) } );
		}
		Floats.Add( 1.f );
		Instance.NumCustomDataFloats = Floats.Num();
	}
	return Instances;
}

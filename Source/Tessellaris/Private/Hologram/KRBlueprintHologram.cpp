#include "Hologram/KRBlueprintHologram.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintProxy.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableFoundation.h"
#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Buildables/KRBuildableWall.h"
#include "Buildables/KRFactoryLegsComponent.h"
#include "Components/SplineComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/Pawn.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "KRLogCategories.h"
#include "KRWhenReady.h"
#include "Materials/MaterialInstance.h"
#include "Math/RotationMatrix.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintHologram )

namespace
{
	/** The sides of the bounds lie on this grid, as seen from their middle, which lies on it too. */
	constexpr double BlueprintBoundsGrid = 100.0;
	constexpr double MinBlueprintHalfSize = 50.0;

	/** How far a building may reach over a line of the grid before the bounds take the next one. */
	constexpr double BlueprintBoundsOvershoot = 30.0;

	double SnapBlueprintHalfSize( double halfSize )
	{
		return halfSize <= MinBlueprintHalfSize ? MinBlueprintHalfSize
												: FMath::CeilToDouble( ( halfSize - BlueprintBoundsOvershoot ) / BlueprintBoundsGrid ) * BlueprintBoundsGrid;
	}

	/** Lets the feet of a copied building find the ground under it. If one finds none, all keep the shape that they had in the designer. */
	void FitLegsToGround( const AKRBuildable& building )
	{
		if( UKRFactoryLegsComponent* const Legs = building.FindComponentByClass<UKRFactoryLegsComponent>() )
		{
			const TArray<FFeetOffset> Feet = Legs->TraceFeetOffsets( building.GetActorTransform(), &building );
			if( !Feet.ContainsByPredicate( []( const FFeetOffset& foot ) { return !foot.IsValidOffset; } ) )
			{
				Legs->SetFeetOffsets( Feet );
			}
		}
	}
}

AKRBlueprintHologram::AKRBlueprintHologram()
{
	mCreateClearanceSnapMeshVisualization = false;

	mBlueprintDirectionMesh = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Blueprint Direction Mesh" ) );
	mBlueprintDirectionMesh->SetupAttachment( RootComponent );
	mBlueprintDirectionMesh->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mBlueprintDirectionMesh->SetCollisionResponseToAllChannels( ECR_Ignore );
	FHologramHelpers::DrawOnTop( *mBlueprintDirectionMesh );
}

void AKRBlueprintHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRBlueprintHologram, mBlueprintDescName );
}

void AKRBlueprintHologram::SetBlueprintDescriptor( UKRBlueprintDescriptor* descriptor )
{
	mBlueprintDescriptor = descriptor;
	if( descriptor )
	{
		mBlueprintDescName = descriptor->GetItemNameFromInstanceAsString();
	}
}

void AKRBlueprintHologram::OnRep_BlueprintDescName()
{
	const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( HasAuthority() || mBlueprintDescName.IsEmpty() || !Blueprints )
	{
		return;
	}
	mBlueprintDescriptor = Blueprints->FindBlueprintDescriptor( mBlueprintDescName );
	// A name that comes with the hologram's first values is shown by BeginPlay.
	if( HasActorBegunPlay() )
	{
		ShowBlueprint();
	}
}

// --- Showing the blueprint ---

void AKRBlueprintHologram::BeginPlay()
{
	Super::BeginPlay();
	AddValidHitClass( AKRBuildableFoundation::StaticClass() );
	AddValidHitClass( AKRBuildableWall::StaticClass() );
	ShowBlueprint();
	UKRWhenReady::Call( this,
		[ this ]( AKRBlueprintSubsystem& blueprints )
		{
			blueprints.OnBlueprintDescriptorUpdated.AddUniqueDynamic( this, &AKRBlueprintHologram::OnBlueprintDescriptorUpdated );
			if( !mBlueprintDescriptor )
			{
				// The subsystem may have come after the name, and have found the blueprint among the client's files at once.
				OnBlueprintDescriptorUpdated( blueprints.FindBlueprintDescriptor( mBlueprintDescName ) );
			}
		} );
}

void AKRBlueprintHologram::OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor )
{
	if( !descriptor || !descriptor->HasName( mBlueprintDescName ) )
	{
		return;
	}
	// A blueprint that was deleted and saved anew has a new descriptor. The old one would give the next hologram the old price.
	UKRBuildGunStateBuild* const BuildState = mBlueprintDescriptor ? GetOwningBuildState() : nullptr;
	if( BuildState && BuildState->GetActiveBlueprintDescriptor() == mBlueprintDescriptor )
	{
		BuildState->SetActiveBlueprintDescriptor( descriptor );
	}
	mBlueprintDescriptor = descriptor;
	for( const auto& Pair : mBuildableToNewRoot )
	{
		TArray<USceneComponent*> Parts;
		Pair.Value->GetChildrenComponents( true, Parts );
		Parts.Add( Pair.Value );
		for( USceneComponent* const Part : Parts )
		{
			Part->DestroyComponent();
		}
	}
	mBuildableToNewRoot.Empty();
	mBlueprintWorldSplineToHoloSpline.Empty();
	InitializeClearanceData();
	ShowBlueprint();
}

void AKRBlueprintHologram::ShowBlueprint()
{
	LoadBlueprintToOtherWorld();
	mBlueprintBounds = CalculateSnappedBounds();
	AlignBuildableRootWithBounds();

	if( IsValid( mBlueprintBoundsMesh ) )
	{
		mBlueprintBoundsMesh->DestroyComponent();
	}
	mBlueprintBoundsMesh = FHologramHelpers::CreateBoxMeshComponent( RootComponent, FTransform( mBlueprintBounds.GetCenter() ), mBlueprintBounds.GetExtent() );
	PlaceDirectionIndicator();
	SetupClearanceDetector();
}

void AKRBlueprintHologram::LoadBlueprintToOtherWorld()
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( !mBlueprintDescriptor || !Blueprints )
	{
		// A client that has just joined sees the holograms of other players before it receives their blueprints. OnBlueprintDescriptorUpdated shows them then.
		UE_CLOG( HasAuthority(), LogFactoryBlueprint, Warning, TEXT( "%s::LoadBlueprintToOtherWorld failed because the blueprint descriptor is null." ),
			*GetName() );
		return;
	}

	TArray<AKRBuildable*> Unused;
	Blueprints->LoadStoredBlueprint( mBlueprintDescriptor, FTransform::Identity, Unused, true );
	const TArray<TObjectPtr<AKRBuildable>>& Buildables = Blueprints->GetBlueprintWorldBuildables();
	DuplicateMeshComponentsFromBuildableArray( Buildables );

	for( const AKRBuildable* const Building : Buildables )
	{
		for( FKRClearanceData& Data : FHologramHelpers::GetClearanceDataOf( Building ) )
		{
			Data.RelativeTransform = Data.RelativeTransform * mBuildableToNewRoot[ Building ]->GetRelativeTransform();
			mClearanceData.Add( Data );
		}
	}
	CreateConnectionRepresentations( Buildables );
}

FBox AKRBlueprintHologram::CalculateSnappedBounds() const
{
	const FBox Clearance = FHologramHelpers::CreateBoxFromCombinedClearanceData( mClearanceData, false );
	const FVector Centre = Clearance.GetCenter().GridSnap( BlueprintBoundsGrid );
	const FVector HalfSize( SnapBlueprintHalfSize( Clearance.GetExtent().X ), SnapBlueprintHalfSize( Clearance.GetExtent().Y ), 0.0 );

	FBox Bounds( Centre - HalfSize, Centre + HalfSize );
	Bounds.Min.Z = 0.0;
	Bounds.Max.Z = Clearance.Max.Z;
	return Bounds;
}

void AKRBlueprintHologram::AlignBuildableRootWithBounds()
{
	mBuildableRootOffset = FVector( mBlueprintBounds.GetCenter().X, mBlueprintBounds.GetCenter().Y, 0.0 );
	mBlueprintBounds = mBlueprintBounds.ShiftBy( -mBuildableRootOffset );
	for( const auto& Pair : mBuildableToNewRoot )
	{
		Pair.Value->SetRelativeLocation( Pair.Value->GetRelativeLocation() - mBuildableRootOffset );
	}
	for( FKRClearanceData& Data : mClearanceData )
	{
		Data.RelativeTransform.AddToTranslation( -mBuildableRootOffset );
	}
}

void AKRBlueprintHologram::PlaceDirectionIndicator()
{
	const UKRFactorySettings& Settings = *UKRFactorySettings::Get();
	const double Scale = Settings.mBlueprintDirectionMeshScale;
	const double HalfLength = Settings.mBlueprintDirectionIndicatorMesh ? Settings.mBlueprintDirectionIndicatorMesh->GetBoundingBox().GetExtent().X : 0.0;

	// It stands beside the bounds, on their left.
	FVector Location = mBlueprintBounds.GetCenter();
	Location.Y = mBlueprintBounds.Min.Y - HalfLength * Scale - Settings.mBlueprintDirectionMeshForwardOffset;
	Location.Z = ( Settings.mBlueprintDirectionMeshPlaceOnGround ? 0.0 : Location.Z ) + Settings.mBlueprintDirectionMeshHeightOffset;
	const FVector Up = FVector::UpVector.RotateAngleAxis( Settings.mBlueprintDirectionMeshRotation, FVector::RightVector );

	mBlueprintDirectionMesh->SetRelativeTransform(
		FTransform( FRotationMatrix::MakeFromZX( Up, -FVector::RightVector ).ToQuat(), Location, FVector( Scale ) ) );
	mBlueprintDirectionMesh->SetStaticMesh( Settings.mBlueprintDirectionIndicatorMesh );
	mBlueprintDirectionMesh->SetMaterial( 0, Settings.mBlueprintDirectionIndicatorMaterial );
}

// --- Construction ---

TArray<FItemAmount> AKRBlueprintHologram::GetCost( bool includeChildren ) const
{
	TArray<FItemAmount> Cost;
	if( mBlueprintDescriptor )
	{
		mBlueprintDescriptor->GetBlueprintCost( Cost );
	}
	return Cost;
}

AActor* AKRBlueprintHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( GetWorld() );
	if( !mBlueprintDescriptor || !Blueprints )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "%s::Construct failed because the blueprint descriptor is null." ), *GetName() );
		return nullptr;
	}

	const FTransform Transform = GetActorTransform();
	AKRBlueprintProxy* const Proxy = GetWorld()->SpawnActorDeferred<AKRBlueprintProxy>(
		AKRBlueprintProxy::StaticClass(), Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	check( Proxy );
	Proxy->SetBlueprint( mBlueprintDescriptor, mBlueprintBounds );

	// The preview is centred on the hologram, and the file is not.
	FTransform BlueprintOrigin = Transform;
	BlueprintOrigin.SetLocation( Transform.TransformPosition( -mBuildableRootOffset ) );

	const auto ForgetGeyser = []( AKRBuildable* building )
	{
		// The copy stands on no geyser, and must not occupy that of the original when it begins play.
		if( AKRBuildableGeneratorGeoThermal* const Generator = Cast<AKRBuildableGeneratorGeoThermal>( building ) )
		{
			Generator->ForgetExtractableResource();
		}
	};
	const TSharedRef<TArray<AKRBuildable*>> Built = MakeShared<TArray<AKRBuildable*>>();
	const auto FinishProxy = [ Built, Placement = TWeakObjectPtr<AKRBlueprintProxy>( Proxy ), Transform, Designer = mBlueprintDesigner.Get() ](
								 const TArray<AKRBuildable*>& buildables )
	{
		for( AKRBuildable* const Building : buildables )
		{
			if( IsValid( Designer ) )
			{
				Designer->OnBuildableConstructedInsideDesigner( Building );
			}
			// The floors of the blueprint have their collision by now.
			FitLegsToGround( *Building );
		}
		if( Placement.IsValid() )
		{
			Placement->FinishSpawning( Transform );
		}
		UE_LOG( LogFactoryBlueprint, Log, TEXT( "NumberOfActors Constructed: %i" ), buildables.Num() );
		*Built = buildables;
	};
	if( !Blueprints->PlaceBlueprint( mBlueprintDescriptor, BlueprintOrigin, mBlueprintDesigner, mConstructionInstigator, ForgetGeyser, *Proxy, FinishProxy ) )
	{
		// The file is missing or damaged. Nothing is built, so nothing is paid.
		Proxy->Destroy();
		return nullptr;
	}
	out_children.Append( *Built );
	return Proxy;
}

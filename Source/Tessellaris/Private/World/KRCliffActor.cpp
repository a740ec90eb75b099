/*
 * Grows grass on a cliff's mesh while the cliff is significant and takes it away afterwards.
 * BeginPlay registers the cliff for significance if its mesh is readable and it has foliage types.
 * On gaining significance it makes a grass component for each usable type, copies the mesh and the
 * growth settings into a source, and hands both to AKRCliffActorManager as a background task.
 * Losing significance destroys the components.
 */
#include "World/KRCliffActor.h"

#include "Components/StaticMeshComponent.h"
#include "Engine/StaticMesh.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "HAL/IConsoleManager.h"
#include "KRBlueprintFunctionLibrary.h"
#include "StaticMeshResources.h"
#include "World/KRCliffActorManager.h"
#include "World/KRCliffGrassBuilder.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCliffActor )

// Any value but 0 stops new foliage. Grass that already stands stays until its cliff loses
// significance.
static TAutoConsoleVariable<int32> CVarBlockProcCliffActorFoliage( TEXT( "qvt.BlockProcCliffActorFoliage" ), 0, TEXT( "" ), ECVF_Cheat );

AKRCliffActor::AKRCliffActor()
{
	PrimaryActorTick.bCanEverTick = false;
	mMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "CliffMesh" ) );
	mMeshComponent->SetMobility( EComponentMobility::Static );
	mMeshComponent->SetCollisionProfileName( TEXT( "BlockAll" ) );
	RootComponent = mMeshComponent;
}

void AKRCliffActor::OnConstruction( const FTransform& transform )
{
	Super::OnConstruction( transform );
	mMeshComponent->SetStaticMesh( mStaticMesh );
	for( UFoliageType* const Type : mFoliageTypes )
	{
		// A type that already has an entry keeps its multiplier, so running the construction again
		// does not reset tuned values.
		if( Type && !mFoliageTypesDensityMultiplier.Contains( Type ) )
		{
			mFoliageTypesDensityMultiplier.Add( Type, 1.f );
		}
	}
}

bool AKRCliffActor::CanReadMesh() const { return mStaticMesh && mStaticMesh->bAllowCPUAccess; }

void AKRCliffActor::BeginPlay()
{
	Super::BeginPlay();
	if( !CanReadMesh() )
	{
		UE_LOG( LogTemp, Error, TEXT( "%s mesh has no CPU acces, won't work with grass generation" ), mStaticMesh ? *mStaticMesh->GetName() : TEXT( "" ) );
		return;
	}
	// Null entries go first, so that a list of nothing but nulls counts as empty below.
	mFoliageTypes.Remove( nullptr );
	if( !mFoliageTypes.IsEmpty() && GetNetMode() != NM_DedicatedServer )
	{
		UKRBlueprintFunctionLibrary::AddStaticSignificance( this, this );
	}
}

void AKRCliffActor::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	Super::EndPlay( endPlayReason );
	// This also works for a cliff that has no grass, because the list of components is then empty.
	LostSignificance_Implementation();
	if( endPlayReason != EEndPlayReason::Quit )
	{
		UKRBlueprintFunctionLibrary::RemoveStaticSignificance( this, this );
	}
}

float AKRCliffActor::GetSignificanceRange()
{
	constexpr float Margin = 5000.f;
	constexpr float MaxRange = 50000.f;
	FVector Origin, BoxExtent;
	GetActorBounds( false, Origin, BoxExtent );
	const float Extent = static_cast<float>( BoxExtent.GetMax() );
	// Example: an extent of 2000 gives 7000, a cull distance of 10000 raises that to 10000, and
	// with a multiplier of 1 the result is 10000 + 2000 = 12000.
	float Range = Extent + Margin;
	for( const UFoliageType* const Type : mFoliageTypes )
	{
		if( Type )
		{
			Range = FMath::Max( Range, static_cast<float>( Type->CullDistance.Max ) );
		}
		else
		{
			UE_LOG( LogTemp, Error, TEXT( "No Type assigned to [%s]" ), *GetName() );
		}
	}
	return FMath::Min( Range * mSignificanceRangeMultiplier + Extent, MaxRange );
}

void AKRCliffActor::GainedSignificance_Implementation()
{
	// A second call without a loss in between would otherwise grow a second set of grass over the
	// first.
	if( mHasGeneratedFoliage || CVarBlockProcCliffActorFoliage.GetValueOnGameThread() != 0 )
	{
		return;
	}
	mHasGeneratedFoliage = true;
	for( const UFoliageType* const Type : mFoliageTypes )
	{
		UGrassInstancedStaticMeshComponent* const Grass = CreateGrassComponent( Type );
		mGeneratedMeshComponent.Add( Grass );
		if( Grass )
		{
			StartGrowing( *Type, *Grass );
		}
	}
}

// Tasks that still run are not cancelled. They hold their component weakly, so their result is
// dropped once it is gone. Clearing the flag lets the next gain grow the grass anew.
void AKRCliffActor::LostSignificance_Implementation()
{
	mHasGeneratedFoliage = false;
	for( UGrassInstancedStaticMeshComponent* const Grass : mGeneratedMeshComponent )
	{
		if( IsValid( Grass ) )
		{
			Grass->DestroyComponent();
		}
	}
	mGeneratedMeshComponent.Empty();
}

UGrassInstancedStaticMeshComponent* AKRCliffActor::CreateGrassComponent( const UFoliageType* foliageType )
{
	// The cast fails for null as well as for other kinds of foliage type, and both give no
	// component.
	const UFoliageType_InstancedStaticMesh* const Type = Cast<UFoliageType_InstancedStaticMesh>( foliageType );
	if( !Type )
	{
		return nullptr;
	}
	UGrassInstancedStaticMeshComponent* const Grass = NewObject<UGrassInstancedStaticMeshComponent>( this, NAME_None, RF_Transient );
	Grass->SetMobility( EComponentMobility::Static );
	Grass->SetStaticMesh( Type->GetStaticMesh() );
	for( int32 Slot = 0; Slot < Type->OverrideMaterials.Num(); ++Slot )
	{
		Grass->SetMaterial( Slot, Type->OverrideMaterials[ Slot ] );
	}
	Grass->SetCastShadow( Type->CastShadow );
	Grass->SetCullDistances( Type->CullDistance.Min, Type->CullDistance.Max );
	Grass->SetCanEverAffectNavigation( false );
	Grass->SetupAttachment( RootComponent );
	// The component follows the cliff's location but not its rotation or scale, so the instances
	// are not stretched along with a scaled cliff.
	Grass->SetAbsolute( false, true, true );
	// Registering comes after the attachment and brings the world transform up to date, which
	// StartGrowing then reads.
	Grass->RegisterComponent();
	return Grass;
}

void AKRCliffActor::StartGrowing( const UFoliageType& foliageType, UGrassInstancedStaticMeshComponent& grass )
{
	constexpr float DensityArea = 1000.f * 1000.f;
	const float* const Multiplier = mFoliageTypesDensityMultiplier.Find( const_cast<UFoliageType*>( &foliageType ) );

	FKRCliffGrassSource Source;
	Source.CliffName = GetName();
	Source.CliffLocation = GetActorLocation();
	Source.MeshTransform = mMeshComponent->GetComponentTransform();
	Source.GrassTransform = grass.GetComponentTransform();
	// Foliage density counts instances on 1000 x 1000 units, and the source wants them on one
	// square unit. Density 100 with multiplier 2 gives 200 / 1000000 = 0.0002.
	Source.Density = ( Multiplier ? *Multiplier : 1.f ) * foliageType.Density / DensityArea;
	Source.SlopeRange = foliageType.GroundSlopeAngle;
	Source.ScaleRange = foliageType.ScaleX;
	Source.FoliageBounds = grass.GetStaticMesh() ? grass.GetStaticMesh()->GetBoundingBox() : FBox( ForceInit );

	const FStaticMeshRenderData* const RenderData = mStaticMesh->GetRenderData();
	// Without render data the source has no indices. The task then logs an error and yields no
	// grass.
	if( RenderData && !RenderData->LODResources.IsEmpty() )
	{
		const FStaticMeshLODResources& Mesh = RenderData->LODResources[ 0 ];
		Mesh.IndexBuffer.GetCopy( Source.Indices );
		const FPositionVertexBuffer& Positions = Mesh.VertexBuffers.PositionVertexBuffer;
		for( uint32 Index = 0; Index < Positions.GetNumVertices(); ++Index )
		{
			Source.Vertices.Add( Positions.VertexPosition( Index ) );
		}
		const SIZE_T NumBytes = Source.Indices.GetAllocatedSize() + Source.Vertices.GetAllocatedSize();
		UE_LOG( LogTemp, Log, TEXT( "[%s] Memsize: %f" ), *GetName(), static_cast<double>( NumBytes ) / 1024.0 );
	}
	// The source is moved away here, so whatever still reads it, such as the size above, has to
	// come before this line.
	AKRCliffActorManager::EnqueueTask( GetWorld(), MakeUnique<AKRCliffActorManager::FGrassTask>( MoveTemp( Source ), &grass ), this );
}

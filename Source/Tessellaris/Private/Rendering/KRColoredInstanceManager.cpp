#include "Rendering/KRColoredInstanceManager.h"

#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Engine/World.h"
#include "Factory/KRFactoryCustomization.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRColoredInstanceManager )

void UKRColoredInstanceManager::FInstanceHandle::StoreCustomData( const TArray<float>& data )
{
	constexpr int32 NumFloats = 20;
	CustomData.SetNumZeroed( NumFloats );
	for( int32 Index = 0; Index < FMath::Min( data.Num(), NumFloats ); ++Index )
	{
		CustomData[ Index ] = data[ Index ];
	}
}

void UKRColoredInstanceManager::SetupInstanceList(
	UStaticMeshComponent* source, uint8 numCustomDataFloats, bool castShadow, float maxDrawDistance, float worldPositionOffsetDisableDistance )
{
	const IConsoleVariable* const cvarFactoryRenderFactor = IConsoleManager::Get().FindConsoleVariable( TEXT( "r.FactoryRenderFactor" ) );
	check( cvarFactoryRenderFactor );
	const double End = double( maxDrawDistance ) * cvarFactoryRenderFactor->GetFloat();
	mInstanceComponent = CreateHierarchicalInstancingComponent(
		source->GetStaticMesh(), source->OverrideMaterials, numCustomDataFloats, castShadow, FVector2D( 0.95 * End, End ) );
	mInstanceComponent->bEvaluateWorldPositionOffset = source->bEvaluateWorldPositionOffset;
	mInstanceComponent->SetWorldPositionOffsetDisableDistance( int32( worldPositionOffsetDisableDistance ) );
}

UHierarchicalInstancedStaticMeshComponent* UKRColoredInstanceManager::CreateHierarchicalInstancingComponent(
	UStaticMesh* mesh, const TArray<TObjectPtr<UMaterialInterface>>& materials, uint8 numCustomDataFloats, bool castShadow, const FVector2D& cullDistances )
{
	UHierarchicalInstancedStaticMeshComponent* const Instances = NewObject<UHierarchicalInstancedStaticMeshComponent>( GetOuter() );
	Instances->SetupAttachment( this );
	Instances->SetStaticMesh( mesh );
	Instances->SetCanEverAffectNavigation( false );
	Instances->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Instances->SetGenerateOverlapEvents( false );
	Instances->SetMobility( EComponentMobility::Static );
	Instances->SetCastShadow( castShadow );
	Instances->SetRenderCustomDepth( false );
	Instances->SetNumCustomDataFloats( numCustomDataFloats );
	Instances->OverrideMaterials = materials;
	if( cullDistances.X > 0.0 && cullDistances.Y > 0.0 )
	{
		Instances->SetCullDistances( int32( cullDistances.X ), int32( cullDistances.Y ) );
	}
	Instances->RegisterComponent();
	return Instances;
}

void UKRColoredInstanceManager::AddInstance( const FTransform& transform, FInstanceHandle& handle, uint8 colorIndex, int32 numCustomDataFloats )
{
	if( !mInstanceComponent )
	{
		return;
	}
	checkf( handle.HandleID < 0, TEXT( "Assert the handle is not already in use" ) );
	handle.HandleID = mInstanceComponent->AddInstance( transform );
	const int32 Index = mHandles.Add( &handle );
	checkf( Index == handle.HandleID,
		TEXT(
			"Assert the instance and handle lists are in sync! Color index: %d : i = %d  and handle = %d.\n\t-GetNumRenderInstances returns %d on the instance mesh, and there are %d handles in the array." ),
		colorIndex, Index, handle.HandleID, mInstanceComponent->GetInstanceCount(), mHandles.Num() );

	handle.ColorIndex = colorIndex;
	handle.CustomData.SetNumZeroed( numCustomDataFloats );
	RefreshColor( handle );
	mInstanceComponent->MarkRenderStateDirty();
}

void UKRColoredInstanceManager::RemoveInstance( FInstanceHandle& handle )
{
	checkf( handle.HandleID >= 0, TEXT( "Assert the handle is in use" ) );
	checkf( mHandles[ handle.HandleID ] == &handle, TEXT( "Assert the handle item is in sync with the list" ) );
	const int32 Index = handle.HandleID;
	mHandles.Last()->HandleID = Index;
	mHandles.RemoveAtSwap( Index, 1, EAllowShrinking::No );
	handle.HandleID = INDEX_NONE;

	if( mHandles.IsEmpty() )
	{
		ClearInstances();
	}
	else if( mInstanceComponent )
	{
		mInstanceComponent->RemoveInstance( Index );
		mInstanceComponent->MarkRenderStateDirty();
	}
}

void UKRColoredInstanceManager::ClearInstances()
{
	if( mInstanceComponent )
	{
		mInstanceComponent->ClearInstances();
	}
}

void UKRColoredInstanceManager::UpdateTransformForInstance( const FTransform& worldTransform, int32 instanceIndex )
{
	if( mInstanceComponent )
	{
		mInstanceComponent->UpdateInstanceTransform( instanceIndex, worldTransform, true );
	}
}

void UKRColoredInstanceManager::UpdateColorForInstance( uint8 colorSlot, FInstanceHandle& handle )
{
	if( const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>() )
	{
		// An instance may have fewer floats than a slot writes. Those beyond its end are dropped.
		const int32 NumFloats = handle.CustomData.Num();
		handle.CustomData.SetNumZeroed( FMath::Max( NumFloats, KRCustomDataIndex::Roughness + 1 ) );
		GameState->GetBuildingColorDataForSlot( colorSlot ).WriteCustomData( handle.CustomData );
		handle.CustomData.SetNum( NumFloats );
		UpdateColorForInstanceFromDataArray( handle );
	}
}

void UKRColoredInstanceManager::UpdateColorForInstanceFromDataArray( FInstanceHandle& handle ) { SetUserDefinedData( handle.CustomData, handle ); }

void UKRColoredInstanceManager::SetColorForInstanceFromDataArray( const TArray<float>& data, FInstanceHandle& handle, bool apply )
{
	handle.StoreCustomData( data );
	if( apply )
	{
		UpdateColorForInstanceFromDataArray( handle );
	}
}

void UKRColoredInstanceManager::SetUserDefinedData( const TArray<float>& data, FInstanceHandle& handle )
{
	if( mInstanceComponent )
	{
		mInstanceComponent->SetCustomData( handle.HandleID, data, true );
	}
}

void UKRColoredInstanceManager::SetHasPowerData( float hasPower, FInstanceHandle& handle )
{
	if( handle.CustomData.IsValidIndex( KRCustomDataIndex::HasPower ) )
	{
		handle.CustomData[ KRCustomDataIndex::HasPower ] = hasPower; // A new colour writes all custom data of the handle.
	}
	if( mInstanceComponent )
	{
		mInstanceComponent->SetCustomDataValue( handle.HandleID, KRCustomDataIndex::HasPower, hasPower, true );
	}
}

void UKRColoredInstanceManager::RefreshColor( FInstanceHandle& handle )
{
	if( handle.ColorIndex == NoColorSlot )
	{
		UpdateColorForInstanceFromDataArray( handle );
	}
	else
	{
		UpdateColorForInstance( handle.ColorIndex, handle );
	}
}

void UKRColoredInstanceManager::UpdateMaterialColors()
{
	for( FInstanceHandle* const Handle : mHandles )
	{
		RefreshColor( *Handle );
	}
}

void UKRColoredInstanceManager::UpdateScalabilityMaterials( bool useScalabilityMaterials )
{
	if( !mInstanceComponent )
	{
		return;
	}
	const TArray<UMaterialInterface*> Materials = mInstanceComponent->GetMaterials();
	mInstanceComponent->OverrideMaterials.SetNum( Materials.Num() );
	mInstanceComponent->SetMobility( EComponentMobility::Movable );
	mInstanceComponent->UnregisterComponent();
	for( int32 Slot = 0; Slot < Materials.Num(); ++Slot )
	{
		const TOptional<UMaterialInterface*> Swapped = GetMutableDefault<UKROptimizationSettings>()->FindSwappedMaterial(
			Materials[ Slot ], useScalabilityMaterials );
		if( Swapped.IsSet() )
		{
			mInstanceComponent->OverrideMaterials[ Slot ] = Swapped.GetValue();
		}
	}
	mInstanceComponent->SetMobility( EComponentMobility::Static );
	mInstanceComponent->RegisterComponent();
	mInstanceComponent->MarkRenderStateDirty();
}

/*
 * Draws the pixels of many signs as instances of one mesh component. A sign's handle lists the
 * instance of each pixel, and mPixels leads back from an instance to its handle and pixel, so both
 * must change together with the component. Pixels start black and are then coloured by their index
 * in the handle. Handles are known by their address, so they must stay in place while registered.
 */
#include "Signs/KRSignPixelInstanceManager.h"

#include "Buildables/KRBuildablePixelSign.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignPixelInstanceManager )

namespace
{
	/** The pixels lie in front of the sign's origin by the sum of these two. Only the first grows with the sign's scale. */
	constexpr double ScaledPixelDepth = 10.;
	constexpr double FixedPixelDepth = 20.;
}

UKRSignPixelInstanceManager::UKRSignPixelInstanceManager() { PrimaryComponentTick.bCanEverTick = false; }

void UKRSignPixelInstanceManager::AddPixelSign( AKRBuildablePixelSign* sign )
{
	if( !mInstanceComponent )
	{
		// The mesh of the first sign serves for all later ones.
		CreateHierarchicalInstancingComponent( sign->mPixelMesh );
	}
	CreateInstancesForSign( sign );
}

void UKRSignPixelInstanceManager::CreateHierarchicalInstancingComponent( UStaticMesh* mesh )
{
	mInstanceComponent = NewObject<UHierarchicalInstancedStaticMeshComponent>( GetOuter() );
	mInstanceComponent->SetupAttachment( this );
	mInstanceComponent->SetStaticMesh( mesh );
	mInstanceComponent->SetNumCustomDataFloats( 3 );
	// An aim must reach the sign behind the pixels.
	mInstanceComponent->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	mInstanceComponent->RegisterComponent();
}

void UKRSignPixelInstanceManager::CreateInstancesForSign( AKRBuildablePixelSign* sign )
{
	FSignHandle& Handle = sign->mSignHandle;
	mRegisteredHandles.Add( &Handle );
	sign->mPixelInstanceManager = this;
	Handle.InstanceIndices.Reset();

	const FIntPoint Grid = sign->GetGridSize();
	const float Size = sign->GetPixelSize();
	const FTransform& Frame = sign->GetActorTransform();
	const FVector Depth = Frame.TransformVectorNoScale( FVector( 0., FixedPixelDepth, 0. ) );
	for( int32 Row = 0; Row < Grid.Y; ++Row )
	{
		for( int32 Column = 0; Column < Grid.X; ++Column )
		{
			// The grid is centred on the sign: with 4 columns of size 10, the centres lie at -15,
			// -5, 5 and 15.
			const FVector Local( ( Column + 0.5f - Grid.X * 0.5f ) * Size, ScaledPixelDepth, ( Row + 0.5f - Grid.Y * 0.5f ) * Size );
			const int32 Instance = mInstanceComponent->AddInstance( FTransform( Frame.GetRotation(), Frame.TransformPosition( Local ) + Depth ) );
			const int32 Pixel = Handle.InstanceIndices.Add( Instance );
			// A pixel's position in mPixels has to equal its instance index, so both grow by one
			// here.
			mPixels.Add( { &Handle, Pixel } );
			SetColorDataForPixelIndex( Handle, Pixel, FLinearColor::Black );
		}
	}
}

void UKRSignPixelInstanceManager::RemovePixelSign( const FSignHandle& handle )
{
	if( mRegisteredHandles.Remove( &handle ) == 0 )
	{
		return;
	}

	// The component fills each gap with its last instance, which may belong to any sign, also to this one.
	for( int32 Pixel = handle.InstanceIndices.Num() - 1; Pixel >= 0; --Pixel )
	{
		// If sign A has the instances 0 and 1 and sign B has 2, removing A first moves B's pixel
		// to 1 and then to 0, and B's handle is corrected each time. The gap is read anew in each
		// step, because an earlier step may have moved this pixel.
		const int32 Gap = handle.InstanceIndices[ Pixel ];
		const FPixel Moved = mPixels.Last();
		Moved.Handle->InstanceIndices[ Moved.Index ] = Gap;
		mPixels.RemoveAtSwap( Gap );
		mInstanceComponent->RemoveInstance( Gap );
	}
}

void UKRSignPixelInstanceManager::SetColorDataForPixelIndex( const FSignHandle& handle, int32 index, const FLinearColor& color )
{
	if( !handle.InstanceIndices.IsValidIndex( index ) )
	{
		UE_LOG( LogGame, Log, TEXT( "Invalid Pixel Index: %i" ), index );
		return;
	}
	const float Channels[] = { color.R, color.G, color.B };
	mInstanceComponent->SetCustomData( handle.InstanceIndices[ index ], Channels, true );
}

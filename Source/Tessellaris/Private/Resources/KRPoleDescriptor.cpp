/*
 * Gives the height variants of a pole and picks the one nearest to a wanted height.
 * FindBestHeightMesh does the class lookup and leaves the choice to FindNearest, which works on
 * any array of variants.
 */
#include "Resources/KRPoleDescriptor.h"

#include "Engine/StaticMesh.h"
#include "Resources/DescriptorAccess.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoleDescriptor )

const FName UKRPoleDescriptor::mPoleMeshComponentTag = TEXT( "PoleMesh" );
const FName UKRPoleDescriptor::mPoleHeightComponentTag = TEXT( "PoleHeight" );
const FName UKRPoleDescriptor::mPoleTopMeshComponentTag = TEXT( "PoleTopMesh" );

void UKRPoleDescriptor::GetHeightMeshes( TSubclassOf<UKRPoleDescriptor> inClass, TArray<FPoleHeightMesh>& out_heightMeshes )
{
	// Replaces the contents of the array, so a missing class leaves it empty.
	out_heightMeshes = ReadDescriptor<EMissingClass::Warns>( inClass, &UKRPoleDescriptor::mHeightMeshes, {}, TEXT( "KRPoleDescriptor::GetHeightMeshes" ) );
}

FPoleHeightMesh FPoleHeightMesh::FindNearest( const TArray<FPoleHeightMesh>& variants, float height )
{
	const FPoleHeightMesh* Best = nullptr;
	for( const FPoleHeightMesh& Variant : variants )
	{
		// The first variant is taken without comparison. The strict comparison then keeps the
		// earlier one on a tie: with heights 100 and 200, a wanted 150 gives 100. The array need
		// not be sorted.
		if( !Best || FMath::Abs( Variant.Height - height ) < FMath::Abs( Best->Height - height ) )
		{
			Best = &Variant;
		}
	}
	// No variants at all gives a default constructed entry, so callers should check its contents
	// before use.
	return Best ? *Best : FPoleHeightMesh();
}

FPoleHeightMesh UKRPoleDescriptor::FindBestHeightMesh( TSubclassOf<UKRPoleDescriptor> inClass, float height )
{
	const UKRPoleDescriptor* const Descriptor = FindDescriptor<UKRPoleDescriptor, EMissingClass::Warns>(
		inClass, TEXT( "KRPoleDescriptor::FindBestHeightMesh" ) );
	return Descriptor ? FPoleHeightMesh::FindNearest( Descriptor->mHeightMeshes, height ) : FPoleHeightMesh();
}

int32 UKRPoleDescriptor::NumHeightMeshes( TSubclassOf<UKRPoleDescriptor> inClass )
{
	const UKRPoleDescriptor* const Descriptor = FindDescriptor<UKRPoleDescriptor, EMissingClass::Warns>( inClass, TEXT( "KRPoleDescriptor::NumHeightMeshes" ) );
	// INDEX_NONE means a missing class, while 0 means a pole without variants.
	return Descriptor ? Descriptor->mHeightMeshes.Num() : INDEX_NONE;
}

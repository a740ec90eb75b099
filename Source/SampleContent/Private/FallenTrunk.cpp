/*
 * Sets up a replicated actor with a static mesh component as its root.
 */
#include "FallenTrunk.h"

#include "Components/StaticMeshComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( FallenTrunk )

AFallenTrunk::AFallenTrunk()
{
	bReplicates = true;
	mMesh = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "Mesh" ) );
	RootComponent = mMesh;
}

// The library's functions that switch the outline post-process on and off.

#include "KRBlueprintFunctionLibrary.h"

#include "Components/PrimitiveComponent.h"
#include "KRLogCategories.h"

// The color's number becomes the stencil value, so renumbering EOutlineColor changes what the
// post-process reads.
void UKRBlueprintFunctionLibrary::ShowOutline( UPrimitiveComponent* comp, EOutlineColor color )
{
	if( !IsValid( comp ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to show the outline for a invalid primitive component" ) );
		return;
	}
	comp->SetRenderCustomDepth( true );
	comp->SetCustomDepthStencilValue( int32( color ) );
}

void UKRBlueprintFunctionLibrary::HideOutline( UPrimitiveComponent* comp )
{
	if( !IsValid( comp ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "Trying to hide the outline for a invalid primitive component" ) );
		return;
	}
	comp->SetRenderCustomDepth( false );
	// Clears the color as well, so it does not come back if something else turns custom depth on
	// again.
	comp->SetCustomDepthStencilValue( 0 );
}

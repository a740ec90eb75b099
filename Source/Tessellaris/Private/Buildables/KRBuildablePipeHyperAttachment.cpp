/*
 * Gives an attachment its two connections and adds the cost of the pipe it was built with to the
 * dismantle refund. That part of the refund is the ingredient list of mBuiltWithPipelineRecipe
 * times mBuiltWithPipelineCostMultiplier, and it is paid only if the recipe does produce a pipe.
 */
#include "Buildables/KRBuildablePipeHyperAttachment.h"

#include "Buildables/KRBuildablePipeBase.h"
#include "Hologram/KRPipeHyperAttachmentHologram.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"
#include "Resources/KRBuildDescriptor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipeHyperAttachment )

/** Returns why a recipe is not that of a pipe, or null if it is. */
static const TCHAR* FindFaultOfTubeRecipe( TSubclassOf<UKRRecipe> recipe )
{
	// Only the first product is looked at, so the buildable has to come first in the recipe.
	const TArray<FItemAmount> Products = UKRRecipe::GetProducts( recipe );
	if( Products.IsEmpty() )
	{
		return TEXT( "Invalid mBuiltWithPipelineRecipe recipe, does not have any products" );
	}
	const TSubclassOf<UKRBuildDescriptor> Descriptor = Products[ 0 ].ItemClass.Get();
	if( !Descriptor )
	{
		return TEXT( "Invalid mBuiltWithPipelineRecipe recipe, the product is not a buildable descriptor" );
	}
	const TSubclassOf<AActor> BuildClass = UKRBuildDescriptor::GetBuildClass( Descriptor );
	return BuildClass && BuildClass->IsChildOf<AKRBuildablePipeBase>()
		? nullptr
		: TEXT( "Invalid mBuiltWithPipelineRecipe recipe, the produced buildable is not a AKRBuildablePipeBase" );
}

AKRBuildablePipeHyperAttachment::AKRBuildablePipeHyperAttachment()
{
	mHologramClass = AKRPipeHyperAttachmentHologram::StaticClass();

	// The names belong to the hologram class, so renaming them there renames these components.
	mConnection0 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( AKRPipeAttachmentHologram::mConnection0 );
	mConnection0->SetupAttachment( RootComponent );
	mConnection1 = CreateDefaultSubobject<UKRPipeConnectionComponentHyper>( AKRPipeAttachmentHologram::mConnection1 );
	mConnection1->SetupAttachment( RootComponent );
}

void AKRBuildablePipeHyperAttachment::GetDismantleRefund_Implementation( TArray<FInventoryStack>& out_refund, bool noBuildCostEnabled ) const
{
	Super::GetDismantleRefund_Implementation( out_refund, noBuildCostEnabled );
	// Nothing is added if building is free, if no recipe was recorded, or if the multiplier is
	// zero or negative.
	if( noBuildCostEnabled || !mBuiltWithPipelineRecipe || mBuiltWithPipelineCostMultiplier <= 0 )
	{
		return;
	}
	if( const TCHAR* const Fault = FindFaultOfTubeRecipe( mBuiltWithPipelineRecipe ) )
	{
		// A wrong recipe costs only this part; the parent's refund has already been added.
		UE_LOG( LogGame, Warning, TEXT( "%s" ), Fault );
		return;
	}
	for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( mBuiltWithPipelineRecipe ) )
	{
		// The multiplier comes from a save, which may hold any number.
		const int64 Amount = int64( Ingredient.Amount ) * mBuiltWithPipelineCostMultiplier;
		// The product is formed in 64 bits and then capped. An amount of 10 with a multiplier of 3
		// refunds 30, while 5 times 1,000,000,000 would overflow and is cut to 2,147,483,647.
		out_refund.Emplace( static_cast<int32>( FMath::Min<int64>( Amount, MAX_int32 ) ), Ingredient.ItemClass );
	}
}

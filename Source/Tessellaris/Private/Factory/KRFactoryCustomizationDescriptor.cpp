/*
 * Reads paint finishes from class defaults, with fallbacks for a missing class, and maintains a
 * material's map from building class to recipe.
 */
#include "Factory/KRFactoryCustomizationDescriptor.h"

#include "Buildables/KRBuildable.h"
#include "Engine/Texture2D.h"
#include "Progression/KRRecipe.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryCustomizationDescriptor )

void UKRFactoryCustomizationDescriptor_PaintFinish::GetPaintFinishSettings( TSubclassOf<UKRFactoryCustomizationDescriptor_PaintFinish> inClass,
	float& out_roughness, float& out_metallic, bool& out_hasForcedColor, FLinearColor& out_forcedColor )
{
	const UKRFactoryCustomizationDescriptor_PaintFinish* const Finish = IsValid( inClass.Get() ) ? inClass.GetDefaultObject() : nullptr;
	out_roughness = Finish ? Finish->RoughnessValue : 0.f;
	out_metallic = Finish ? Finish->MetallicValue : 0.f;
	out_hasForcedColor = Finish && Finish->mHasForcedColor;
	out_forcedColor = Finish ? Finish->mForcedColor : FLinearColor::Black;
}

bool UKRFactoryCustomizationDescriptor_Material::BuildableRecipeIsMappedTo( TSubclassOf<UKRRecipe> recipe ) const
{
	// The map is keyed by building, so finding a recipe walks through its entries.
	return mBuildableMap.FindKey( recipe ) != nullptr;
}

bool UKRFactoryCustomizationDescriptor_Material::AddType( TSubclassOf<AKRBuildable> buildable, TSubclassOf<UKRRecipe> recipe )
{
	check( buildable && recipe );
	// A building that is not in the map yet gets a null entry, which differs from the checked
	// recipe. So a first call with recipe A returns true, the same call again false, and one with
	// recipe B replaces A and returns true.
	TSubclassOf<UKRRecipe>& Mapped = mBuildableMap.FindOrAdd( buildable );
	const bool IsChanged = Mapped != recipe;
	Mapped = recipe;
	return IsChanged;
}

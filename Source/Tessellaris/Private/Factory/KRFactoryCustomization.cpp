/*
 * Turns a building's customization into an array of custom floats, merges one customization into
 * another and works out refunds. The descriptors are the source: Initialize derives the color slot
 * and the floats from them, so it has to run again after InlineCombine, which changes descriptors
 * but not Data. Refunds go from descriptor to recipe to ingredients. The skin functions at the end
 * read class defaults and component templates, without an actor being spawned.
 */
#include "Factory/KRFactoryCustomization.h"

#include "Factory/KRCustomizationRecipe.h"
#include "Inventory/InventoryStack.h"
#include "KRBlueprintFunctionLibrary.h"
#include "KRGameState.h"
#include "Materials/MaterialInterface.h"
#include "Progression/KRRecipeManager.h"
#include "Components/MeshComponent.h"
#include "KRBlueprintFunctionLibrary.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRFactoryCustomization )

namespace
{
	int32 GetCustomizationID( UClass* descriptor ) { return UKRBlueprintFunctionLibrary::GetIDForCustomizationDesc( descriptor ); }

	/** Returns whether a pattern or material only serves to remove the one that a building has. */
	bool IsRemovingCustomization( UClass* descriptor )
	{
		const int32 ID = GetCustomizationID( descriptor );
		return ID == 0 || ID == INDEX_NONE;
	}

	void WriteCustomDataColor( const FLinearColor& color, TArrayView<float> out_data, int32 firstIndex )
	{
		out_data[ firstIndex ] = color.R;
		out_data[ firstIndex + 1 ] = color.G;
		out_data[ firstIndex + 2 ] = color.B;
	}
}

// A finish with a forced color replaces both the primary and the secondary color. Without a finish
// the slot's own colors stand, with metallic 0 and roughness 1.
void FFactoryCustomizationColorSlot::WriteCustomData( TArrayView<float> out_data ) const
{
	const UKRFactoryCustomizationDescriptor_PaintFinish* const Finish = PaintFinish.GetDefaultObject();
	const bool IsForced = Finish && Finish->mHasForcedColor;
	WriteCustomDataColor( IsForced ? Finish->mForcedColor : PrimaryColor, out_data, KRCustomDataIndex::PrimaryColor );
	WriteCustomDataColor( IsForced ? Finish->mForcedColor : SecondaryColor, out_data, KRCustomDataIndex::SecondaryColor );
	out_data[ KRCustomDataIndex::Metallic ] = Finish ? Finish->MetallicValue : 0.f;
	out_data[ KRCustomDataIndex::Roughness ] = Finish ? Finish->RoughnessValue : 1.f;
}

void FFactoryCustomizationData::Initialize( const AKRGameState* gameState, int32 forceDataSize )
{
	// The whole layout is always written; a forced size cuts or pads it afterwards.
	Data.Reset();
	Data.AddZeroed( KRCustomDataIndex::NumFixed );
	Data.Append( ExtraData );
	// One more zero follows the extra floats: with two of them the array has NumFixed + 3
	// elements.
	Data.Add( 0.f );

	if( SwatchDesc )
	{
		// Without a swatch, the ColorSlot that is already stored decides.
		ColorSlot = uint8( GetCustomizationID( SwatchDesc ) );
	}
	if( ColorSlot == UKRFactoryCustomizationDescriptor_Swatch::CustomColorID )
	{
		OverrideColorData.WriteCustomData( Data );
	}
	else
	{
		( gameState ? gameState->GetBuildingColorDataForSlot( ColorSlot ) : FFactoryCustomizationColorSlot() ).WriteCustomData( Data );
	}

	if( const int32 PatternID = GetCustomizationID( PatternDesc ); PatternID != INDEX_NONE )
	{
		// Two values share a float: the pattern ID is the whole part and the rotation the first
		// decimal, so pattern 12 with rotation 3 becomes 12.3.
		Data[ KRCustomDataIndex::CustomizationPattern ] = PatternID + PatternRotation * 0.1f;
	}
	if( const int32 MaterialID = GetCustomizationID( MaterialDesc ); MaterialID != INDEX_NONE )
	{
		Data[ KRCustomDataIndex::CustomizationMaterial ] = MaterialID;
	}
	UpdateHasPowerData();

	if( forceDataSize >= 0 )
	{
		// A forced size of 0 leaves no floats; a negative one keeps the full layout.
		Data.SetNumZeroed( forceDataSize );
	}
}

void FFactoryCustomizationData::UpdateHasPowerData()
{
	// Data can be empty, or have been cut short by a forced size.
	if( Data.IsValidIndex( KRCustomDataIndex::HasPower ) )
	{
		Data[ KRCustomDataIndex::HasPower ] = HasPower;
	}
}

void FFactoryCustomizationData::InlineCombine( const FFactoryCustomizationData& other )
{
	if( other.SwatchDesc )
	{
		// The override colors belong to the swatch, so they are taken over just when it is.
		// ColorSlot is left alone, as Initialize derives it from the new swatch.
		SwatchDesc = other.SwatchDesc;
		OverrideColorData = other.OverrideColorData;
	}
	if( other.PatternDesc )
	{
		if( IsRemovingCustomization( other.PatternDesc ) )
		{
			PatternDesc = nullptr;
		}
		else
		{
			PatternDesc = other.PatternDesc;
			PatternRotation = other.PatternRotation;
		}
	}
	if( other.MaterialDesc )
	{
		MaterialDesc = IsRemovingCustomization( other.MaterialDesc ) ? nullptr : other.MaterialDesc.Get();
	}
	if( other.SkinDesc )
	{
		// Unlike a pattern or material, a skin with ID 0 is kept; INDEX_NONE alone clears it.
		SkinDesc = GetCustomizationID( other.SkinDesc ) == INDEX_NONE ? nullptr : other.SkinDesc.Get();
	}
	if( !other.ExtraData.IsEmpty() )
	{
		ExtraData = other.ExtraData;
	}
}

// Appends to the array without emptying it first. Descriptors that are unset or have no recipe are
// skipped.
void FFactoryCustomizationData::GetAppliedRecipes( UWorld* world, TArray<TSubclassOf<UKRCustomizationRecipe>>& out_recipes ) const
{
	const AKRRecipeManager* const RecipeManager = AKRRecipeManager::Get( world );
	if( !RecipeManager )
	{
		return;
	}
	for( UClass* const Descriptor : { SwatchDesc.Get(), PatternDesc.Get(), MaterialDesc.Get(), SkinDesc.Get() } )
	{
		if( UClass* const Recipe = Descriptor ? RecipeManager->GetCustomizationRecipeFromDesc( Descriptor ).Get() : nullptr )
		{
			out_recipes.Add( Recipe );
		}
	}
}

// Refunds the recipes that data uses and previous does not. If data has swatch A and pattern B,
// and previous has swatch A, the ingredients of B alone come back; with no previous, those of both
// do. Stacks are not merged, so an item that two recipes need appears twice.
TArray<FInventoryStack> FFactoryCustomizationData::GetCustomizationRefunds(
	UWorld* world, const FFactoryCustomizationData& data, const FFactoryCustomizationData* previous, TSubclassOf<UKRRecipe> builtWithRecipe )
{
	TArray<TSubclassOf<UKRCustomizationRecipe>> Recipes;
	data.GetAppliedRecipes( world, Recipes );
	if( builtWithRecipe )
	{
		// The material recipe that belongs to the building recipe itself gives nothing back here.
		Recipes.Remove( UKRRecipe::GetMaterialCustomizationRecipe( builtWithRecipe ) );
	}

	TArray<TSubclassOf<UKRCustomizationRecipe>> PreviousRecipes;
	if( previous )
	{
		previous->GetAppliedRecipes( world, PreviousRecipes );
	}

	TArray<FInventoryStack> Refunds;
	for( const TSubclassOf<UKRCustomizationRecipe>& Recipe : Recipes )
	{
		if( !PreviousRecipes.Contains( Recipe ) )
		{
			for( const FItemAmount& Ingredient : UKRRecipe::GetIngredients( Recipe ) )
			{
				Refunds.Emplace( Ingredient.Amount, Ingredient.ItemClass );
			}
		}
	}
	return Refunds;
}

void UKRFactorySkinActorData::GetSkinComponentDataForSkinActorData(
	TSubclassOf<UKRFactorySkinActorData> skinClass, TMap<TSubclassOf<UKRFactoryCustomizationDescriptor_Skin>, FFactorySkinComponentGroup>& out_skins )
{
	if( const UKRFactorySkinActorData* const Defaults = skinClass.GetDefaultObject() )
	{
		out_skins = Defaults->mSkinToComponentGroupData;
	}
}

FFactorySkinComponentGroup UKRFactorySkinActorData::GatherDefaultSkin( UClass* actorClass )
{
	TArray<UMeshComponent*> Templates;
	UKRBlueprintFunctionLibrary::GetAllMeshComponentsInClass( actorClass, Templates );

	FFactorySkinComponentGroup Skin;
	for( const UMeshComponent* const Template : Templates )
	{
		// The templates of content classes carry this suffix, but the components that are made from them do not.
		FString Name = Template->GetName();
		Name.RemoveFromEnd( TEXT( "_GEN_VARIABLE" ), ESearchCase::IgnoreCase );

		// The reference stays good through the inner loop, because nothing is added to
		// mComponentData there.
		FFactorySkinComponentData& Component = Skin.mComponentData.AddDefaulted_GetRef();
		Component.ComponentName = FName( *Name );
		for( int32 Index = 0; Index < Template->GetNumMaterials(); ++Index )
		{
			FIndexToMaterialData& Element = Component.IndexToMaterialData.AddDefaulted_GetRef();
			Element.Index = Index;
			Element.Material = Template->GetMaterial( Index );
		}
	}
	return Skin;
}

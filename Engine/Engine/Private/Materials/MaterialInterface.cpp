#include "Materials/MaterialInterface.h"

#include "Engine/AssetUserData.h"
#include "Engine/Texture.h"
#include "Materials/Material.h"

/** Ends a search in content whose parents form a circle. */
static constexpr int32 MaxDepth = 64;

template<class StoredType, class ValueType>
bool UMaterialInterface::FindParameter(TMap<FName, StoredType> UMaterialInterface::* Values, FName ParameterName, ValueType& OutValue) const
{
	const UMaterialInterface* Material = this;
	for (int32 Depth = 0; Material && Depth < MaxDepth; ++Depth, Material = Material->GetParameterParent())
	{
		if (const StoredType* const Value = (Material->*Values).Find(ParameterName))
		{
			OutValue = *Value;
			return true;
		}
	}
	return false;
}

bool UMaterialInterface::GetScalarParameterValue(FName ParameterName, float& OutValue) const
{
	return FindParameter(&UMaterialInterface::ScalarValues, ParameterName, OutValue);
}

bool UMaterialInterface::GetVectorParameterValue(FName ParameterName, FLinearColor& OutValue) const
{
	return FindParameter(&UMaterialInterface::VectorValues, ParameterName, OutValue);
}

bool UMaterialInterface::GetTextureParameterValue(FName ParameterName, UTexture*& OutValue) const
{
	return FindParameter(&UMaterialInterface::TextureValues, ParameterName, OutValue);
}

void UMaterialInterface::GetUsedTextures(TArray<UTexture*>& OutTextures, EMaterialQualityLevel::Type, bool, ERHIFeatureLevel::Type, bool) const
{
	OutTextures.Reset();
	for (const UMaterialInterface* Material = this; Material; Material = Material->GetParameterParent())
	{
		for (const auto& [Name, Texture] : Material->TextureValues)
		{
			OutTextures.AddUnique(Texture);
		}
	}
}

UAssetUserData* UMaterialInterface::GetAssetUserDataOfClass(TSubclassOf<UAssetUserData> InUserDataClass) const
{
	const TObjectPtr<UAssetUserData>* const Found = AssetUserData.FindByPredicate(
		[InUserDataClass](const UAssetUserData* Data) { return Data && Data->IsA(InUserDataClass); });
	return Found ? Found->Get() : nullptr;
}

const UMaterial* UMaterialInterface::GetMaterial() const
{
	const UMaterialInterface* Material = this;
	for (int32 Depth = 0; Material && !Material->IsA<UMaterial>(); ++Depth)
	{
		Material = Depth < MaxDepth ? Material->GetParameterParent() : nullptr;
	}
	return Cast<UMaterial>(Material);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(MaterialInterface)

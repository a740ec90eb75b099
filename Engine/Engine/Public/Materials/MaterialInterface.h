#pragma once

#include "CoreMinimal.h"
#include "RHIFeatureLevel.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "MaterialInterface.generated.h"

class UAssetUserData;
class UMaterial;
class UTexture;

namespace EMaterialQualityLevel
{
	enum Type : uint8
	{
		Low,
		High,
		Medium,
		Epic,
		Num,
	};
}

/** How a surface looks. A shell: it keeps its parameters and its user data. */
UCLASS(abstract, BlueprintType, MinimalAPI, HideCategories=(Thumbnail))
class ENGINE_API UMaterialInterface : public UObject
{
	GENERATED_BODY()

public:
	/** These find a parameter in the material or in its parents. They return false, and leave OutValue alone, if none has it. */
	bool GetScalarParameterValue(FName ParameterName, float& OutValue) const;
	bool GetVectorParameterValue(FName ParameterName, FLinearColor& OutValue) const;
	bool GetTextureParameterValue(FName ParameterName, UTexture*& OutValue) const;

	/** Gives the textures of the parameters of the material and its parents. The shell has the same ones on all levels. */
	void GetUsedTextures(TArray<UTexture*>& OutTextures, EMaterialQualityLevel::Type QualityLevel, bool bAllQualityLevels, ERHIFeatureLevel::Type FeatureLevel,
		bool bAllFeatureLevels) const;

	/** Returns the material at the end of the chain of parents, which may be this one; null if the chain is incomplete. */
	const UMaterial* GetMaterial() const;

	/** User data is not inherited from a parent. */
	template<class T> T* GetAssetUserData() const { return Cast<T>(GetAssetUserDataOfClass(T::StaticClass())); }
	UAssetUserData* GetAssetUserDataOfClass(TSubclassOf<UAssetUserData> InUserDataClass) const;

protected:
	friend class UMaterialInstanceDynamic;

	virtual const UMaterialInterface* GetParameterParent() const { return nullptr; }

	/** The defaults of a material, or the overrides of an instance. */
	UPROPERTY(EditAnywhere, Category=Material)
	TMap<FName, float> ScalarValues;

	UPROPERTY(EditAnywhere, Category=Material)
	TMap<FName, FLinearColor> VectorValues;

	UPROPERTY(EditAnywhere, Category=Material)
	TMap<FName, TObjectPtr<UTexture>> TextureValues;

	UPROPERTY(EditAnywhere, Instanced, AdvancedDisplay, Category=Material)
	TArray<TObjectPtr<UAssetUserData>> AssetUserData;

private:
	template<class StoredType, class ValueType>
	bool FindParameter(TMap<FName, StoredType> UMaterialInterface::* Values, FName ParameterName, ValueType& OutValue) const;
};

#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "Templates/SubclassOf.h"
#include "UObject/SoftObjectPtr.h"
#include "KRSignTypeDescriptor.generated.h"

class UKRSignPrefabWidget;

/** Describes one type of widget sign: its canvas, its layouts and the content of a new sign. Each type is a subclass, used through its default object. */
UCLASS( Blueprintable, Abstract )
class TESSELLARIS_API UKRSignTypeDescriptor : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the default object of a type, or null if the class is null or is being destroyed. */
	static const UKRSignTypeDescriptor* GetDefaults( TSubclassOf<UKRSignTypeDescriptor> signType );

	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	FVector2D GetSignCanvasDimensions() const { return mSignCanvasDimensions; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	FLinearColor GetDefaultForegroundColor() const { return mDefaultForegroundColor; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	FLinearColor GetDefaultBackgroundColor() const { return mDefaultBackgroundColor; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	FLinearColor GetDefaultAuxiliaryColor() const { return mDefaultAuxiliaryColor; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	const TMap<FString, FString>& GetTextElementNameMap() const { return mTextElementNameMap; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	const TMap<FString, FText>& GetTextElementLocTextMap() const { return mTextElementLocTextMap; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	const TMap<FString, UObject*>& GetIconElementNameMap() const { return mIconElementNameMap; }
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	const TArray<TSoftClassPtr<UKRSignPrefabWidget>>& GetPrefabArray() const { return mPrefabArray; }
	/** Returns whether the type has a text or an icon of this name. */
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	bool IsValidElementName( const FString& name ) const { return mTextElementNameMap.Contains( name ) || mIconElementNameMap.Contains( name ); }

protected:
	/** The size for which the layouts are designed, in pixels. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	FVector2D mSignCanvasDimensions = FVector2D::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	FLinearColor mDefaultForegroundColor = FLinearColor::Black;

	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	FLinearColor mDefaultBackgroundColor = FLinearColor::Black;

	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	FLinearColor mDefaultAuxiliaryColor = FLinearColor::Black;

	/** The default texts, by the names of their elements. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	TMap<FString, FString> mTextElementNameMap;

	/** Translations that replace default texts of the same name. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	TMap<FString, FText> mTextElementLocTextMap;

	/** The images of the default icons, by the names of their elements. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	TMap<FString, UObject*> mIconElementNameMap;

	/** The layouts that players can choose from. The first is the default. */
	UPROPERTY( EditDefaultsOnly, Category = "Sign Type" )
	TArray<TSoftClassPtr<UKRSignPrefabWidget>> mPrefabArray;
};

/** Reads the defaults of a sign type for content. For an invalid type, every function leaves its results as they are. */
UCLASS()
class TESSELLARIS_API UKRSignLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetCanvasDimensionsFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, FVector2D& out_dimensions );
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetDefaultColorsFromSignDescriptor(
		TSubclassOf<UKRSignTypeDescriptor> signType, FLinearColor& out_foreground, FLinearColor& out_background, FLinearColor& out_auxiliary );
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetTextElementNameMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, FString>& out_texts );
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetTextElementLocMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, FText>& out_texts );
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetIconElementNameMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, UObject*>& out_icons );
	UFUNCTION( BlueprintPure, Category = "Sign Type" )
	static void GetPrefabLayoutsFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TArray<TSoftClassPtr<UKRSignPrefabWidget>>& out_layouts );
};

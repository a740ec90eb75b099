/*
 * Hands out the settings of a sign type, read from the default object of its descriptor class, so
 * no descriptor is instantiated. Each library function goes through GetDefaults and assigns its
 * results to the output parameters. If the class is missing, the outputs keep the values they came
 * with, so callers should set them beforehand.
 */
#include "Signs/KRSignTypeDescriptor.h"

#include "Signs/KRSignPrefabWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSignTypeDescriptor )

const UKRSignTypeDescriptor* UKRSignTypeDescriptor::GetDefaults( TSubclassOf<UKRSignTypeDescriptor> signType )
{
	// The default object is shared by everyone who asks for this class, hence the const pointer.
	// An empty class gives null, which the callers below check.
	return IsValid( signType.Get() ) ? signType.GetDefaultObject() : nullptr;
}

void UKRSignLibrary::GetCanvasDimensionsFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, FVector2D& out_dimensions )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		out_dimensions = Type->GetSignCanvasDimensions();
	}
}

void UKRSignLibrary::GetDefaultColorsFromSignDescriptor(
	TSubclassOf<UKRSignTypeDescriptor> signType, FLinearColor& out_foreground, FLinearColor& out_background, FLinearColor& out_auxiliary )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		out_foreground = Type->GetDefaultForegroundColor();
		out_background = Type->GetDefaultBackgroundColor();
		out_auxiliary = Type->GetDefaultAuxiliaryColor();
	}
}

void UKRSignLibrary::GetTextElementNameMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, FString>& out_texts )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		// The assignment replaces whatever the caller's map held; nothing is merged.
		out_texts = Type->GetTextElementNameMap();
	}
}

void UKRSignLibrary::GetTextElementLocMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, FText>& out_texts )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		out_texts = Type->GetTextElementLocTextMap();
	}
}

void UKRSignLibrary::GetIconElementNameMapFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TMap<FString, UObject*>& out_icons )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		out_icons = Type->GetIconElementNameMap();
	}
}

void UKRSignLibrary::GetPrefabLayoutsFromSignDescriptor( TSubclassOf<UKRSignTypeDescriptor> signType, TArray<TSoftClassPtr<UKRSignPrefabWidget>>& out_layouts )
{
	if( const UKRSignTypeDescriptor* const Type = UKRSignTypeDescriptor::GetDefaults( signType ) )
	{
		// The layouts are soft class pointers, so copying them loads nothing. A caller has to load
		// a layout before creating a widget from it.
		out_layouts = Type->GetPrefabArray();
	}
}

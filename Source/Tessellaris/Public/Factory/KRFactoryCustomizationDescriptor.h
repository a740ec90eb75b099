#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRFactoryCustomizationDescriptor.generated.h"

/** Describes one way in which buildings can look. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()
};

/** Paints with a colour slot. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Swatch : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** How paint shines. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_PaintFinish : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

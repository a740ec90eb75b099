#pragma once

#include "Resources/KRItemDescriptor.h"
#include "KRFactoryCustomizationDescriptor.generated.h"

/** Describes one customization of a building's appearance. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor : public UKRItemDescriptor
{
	GENERATED_BODY()
};

/** Describes a swatch, which paints a building with the colours of a colour slot. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Swatch : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Describes a paint finish: how glossy the paint is. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_PaintFinish : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Describes a pattern that is painted on a building. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Pattern : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Describes the material that a building is made of. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Material : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

/** Describes a skin, which replaces the materials of a building's meshes. */
UCLASS( Abstract )
class TESSELLARIS_API UKRFactoryCustomizationDescriptor_Skin : public UKRFactoryCustomizationDescriptor
{
	GENERATED_BODY()
};

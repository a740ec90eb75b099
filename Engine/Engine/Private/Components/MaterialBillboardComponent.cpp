/*
 * Adds sprites to a billboard component. AddElement appends an element with the given material,
 * sizes and curves to Elements, and neither checks nor merges, so equal calls give several
 * elements.
 */
#include "Components/MaterialBillboardComponent.h"

#include "Components/BillboardComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"

void UMaterialBillboardComponent::AddElement(UMaterialInterface* Material, UCurveFloat* DistanceToOpacityCurve, bool bSizeIsInScreenSpace, float BaseSizeX,
	float BaseSizeY, UCurveFloat* DistanceToSizeCurve)
{
	// The reference points into the array, so nothing may be added to Elements while it is in use.
	FMaterialSpriteElement& Element = Elements.AddDefaulted_GetRef();
	Element.Material = Material;
	Element.DistanceToOpacityCurve = DistanceToOpacityCurve;
	Element.bSizeIsInScreenSpace = bSizeIsInScreenSpace;
	Element.BaseSizeX = BaseSizeX;
	Element.BaseSizeY = BaseSizeY;
	Element.DistanceToSizeCurve = DistanceToSizeCurve;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(BillboardComponent)
#include UE_INLINE_GENERATED_CPP_BY_NAME(MaterialBillboardComponent)

/*
 * Creates the component's render target and dynamic material instance when they are first needed;
 * the null checks keep an existing one on later redraw requests and registrations.
 */
#include "Components/WidgetComponent.h"

#include "Engine/TextureRenderTarget2D.h"
#include "Materials/MaterialInstanceDynamic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetComponent)

void UWidgetComponent::RequestRedraw()
{
	if (!RenderTarget && Widget)
	{
		RenderTarget = NewObject<UTextureRenderTarget2D>(this);
	}
}

void UWidgetComponent::OnRegister()
{
	Super::OnRegister();
	if (UMaterialInterface* const Material = GetMaterial(0); Material && !MaterialInstance)
	{
		MaterialInstance = UMaterialInstanceDynamic::Create(Material, this);
	}
}

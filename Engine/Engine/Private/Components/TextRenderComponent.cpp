/*
 * Finds the tallest character of a font, and ties a text component's scene proxy to its
 * registration: created on register, though not on a dedicated server, and deleted on unregister.
 */
#include "Components/TextRenderComponent.h"

#include "Engine/Font.h"
#include "Engine/Texture2D.h"
#include "Materials/MaterialInterface.h"
#include "PrimitiveSceneProxy.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(Font)
#include UE_INLINE_GENERATED_CPP_BY_NAME(TextRenderComponent)

float UFont::GetMaxCharHeight() const
{
	int32 Height = 0;
	for (const FFontCharacter& Character : Characters)
	{
		Height = FMath::Max(Height, Character.VSize);
	}
	return float(Height);
}

void UTextRenderComponent::OnRegister()
{
	Super::OnRegister();
	SceneProxy = IsNetMode(NM_DedicatedServer) ? nullptr : CreateSceneProxy();
	if (SceneProxy)
	{
		SceneProxy->CreateRenderThreadResources();
	}
}

void UTextRenderComponent::OnUnregister()
{
	// Deleting null does nothing, so a component without a proxy needs no test.
	delete SceneProxy;
	SceneProxy = nullptr;
	Super::OnUnregister();
}

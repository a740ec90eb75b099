#pragma once

#include "Blueprint/UserWidget.h"
#include "Components/MeshComponent.h"
#include "WidgetComponent.generated.h"

class UMaterialInstanceDynamic;
class UTextureRenderTarget2D;

enum class EWidgetBlendMode : uint8
{
	Opaque,
	Masked,
	Transparent,
};

/** Shows a widget at a place in the world. A shell: it keeps the widget for a test to read. */
UCLASS(Blueprintable, ClassGroup=UserInterface, meta=(BlueprintSpawnableComponent))
class UMG_API UWidgetComponent : public UMeshComponent
{
	GENERATED_BODY()

public:
	virtual void SetWidget(UUserWidget* InWidget) { Widget = InWidget; }
	virtual UUserWidget* GetWidget() const { return Widget; }

	/** Creates the widget of WidgetClass, except on a dedicated server. */
	virtual void BeginPlay() override
	{
		Super::BeginPlay();
		if (!Widget && GetNetMode() != NM_DedicatedServer)
		{
			Widget = CreateWidget<UUserWidget, UObject*>(this, WidgetClass);
		}
	}

	void SetDrawSize(FVector2D Size) { DrawSize = Size; }
	void SetBlendMode(EWidgetBlendMode NewBlendMode) { BlendMode = NewBlendMode; }
	/** Whether the widget is drawn only on request, and not in every frame. */
	void SetManuallyRedraw(bool bUseManualRedraw) { bManuallyRedraw = bUseManualRedraw; }

	/** The shell draws nothing, but creates the render target that the drawing would go to. */
	virtual void RequestRedraw();
	UTextureRenderTarget2D* GetRenderTarget() const { return RenderTarget; }
	/** Returns the instance of the component's material, which exists once the component is registered. */
	UMaterialInstanceDynamic* GetMaterialInstance() const { return MaterialInstance; }

protected:
	virtual void OnRegister() override;

private:
	FVector2D DrawSize = FVector2D(500, 500);
	EWidgetBlendMode BlendMode = EWidgetBlendMode::Masked;
	bool bManuallyRedraw = false;

	UPROPERTY(Transient)
	TObjectPtr<UTextureRenderTarget2D> RenderTarget;

	UPROPERTY(Transient)
	TObjectPtr<UMaterialInstanceDynamic> MaterialInstance;

	UPROPERTY(EditAnywhere, Category=UserInterface)
	TSubclassOf<UUserWidget> WidgetClass;

	UPROPERTY(Transient)
	TObjectPtr<UUserWidget> Widget;
};

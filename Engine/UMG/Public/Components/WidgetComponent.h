#pragma once

#include "Blueprint/UserWidget.h"
#include "Components/MeshComponent.h"
#include "WidgetComponent.generated.h"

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

private:
	UPROPERTY(EditAnywhere, Category=UserInterface)
	TSubclassOf<UUserWidget> WidgetClass;

	UPROPERTY(Transient)
	TObjectPtr<UUserWidget> Widget;
};

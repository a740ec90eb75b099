#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UnrealClient.h"
#include "GameViewportClient.generated.h"

class FOutputDevice;
class FSceneViewport;
class SViewport;
class SWidget;
class SWindow;
class UGameInstance;
struct FWorldContext;

/** The window of a game instance, with the widgets that lie over the game. A dedicated server has none. */
UCLASS(Within=Engine, transient, config=Engine)
class ENGINE_API UGameViewportClient : public UObject, public FViewportClient
{
	GENERATED_BODY()

public:
	virtual void Init(FWorldContext& WorldContext, UGameInstance* OwningGameInstance, bool bCreateNewAudioDevice = true);
	/** Closes the window. Its widgets are destructed. */
	void DetachViewportClient();
	virtual void BeginDestroy() override;

	virtual UWorld* GetWorld() const override;
	UGameInstance* GetGameInstance() const { return GameInstance; }

	/** Called once a frame, after the worlds. */
	virtual void Tick(float DeltaTime) {}
	/** Ticks the widgets in the window. */
	void TickWidgets(float DeltaTime);

	/** Passes the event on to the player input of the local player who has this controller. Returns whether one of his actions uses the key. */
	virtual bool InputKey(const FInputKeyEventArgs& EventArgs) override;
	/** Releases the held keys of the world's local players. */
	virtual void LostFocus(FViewport* InViewport) override;
	virtual void ReceivedFocus(FViewport* InViewport) override {}
	/** Carries out the commands of the window. */
	virtual bool Exec(UWorld* InWorld, const TCHAR* Cmd, FOutputDevice& Ar);
	/** Returns whether the command has been handled. */
	virtual bool HandleToggleFullscreenCommand() { return false; }

	/** Puts a widget over the game. One with a higher order lies over the others. */
	virtual void AddViewportWidgetContent(TSharedRef<SWidget> ViewportContent, const int32 ZOrder = 0);
	virtual void RemoveViewportWidgetContent(TSharedRef<SWidget> ViewportContent);
	virtual void RemoveAllViewportWidgets();
	/** The engine calls this before a world ends, because widgets refer to its actors. Keeps only what is shown while the next map loads. */
	void RemoveWidgetsOfWorld();
	TSharedPtr<SViewport> GetGameViewportWidget() const { return ViewportWidget; }
	FSceneViewport* GetGameViewport() const { return SceneViewport.Get(); }

	// --- The input mode ---

	void SetIgnoreInput(bool Ignore) { bIgnoreInput = Ignore; }
	bool IgnoreInput() const { return bIgnoreInput; }
	void SetMouseCaptureMode(EMouseCaptureMode Mode) { MouseCaptureMode = Mode; }
	EMouseCaptureMode GetMouseCaptureMode() const { return MouseCaptureMode; }
	void SetMouseLockMode(EMouseLockMode InMouseLockMode) { MouseLockMode = InMouseLockMode; }
	EMouseLockMode GetMouseLockMode() const { return MouseLockMode; }
	void SetHideCursorDuringCapture(bool InHideCursorDuringCapture) { bHideCursorDuringCapture = InHideCursorDuringCapture; }
	bool HideCursorDuringCapture() const { return bHideCursorDuringCapture; }

	/** Returns the size in pixels. A headless process has no window, and reports the size that it was given. */
	void GetViewportSize(FVector2D& OutViewportSize) const { OutViewportSize = HeadlessViewportSize; }

	FVector2D HeadlessViewportSize = FVector2D::ZeroVector;
	/** Null once the window is closed. */
	FViewport* Viewport = nullptr;

private:
	UPROPERTY()
	TObjectPtr<UGameInstance> GameInstance;

	TSharedPtr<SWindow> Window;
	TSharedPtr<SViewport> ViewportWidget;
	TSharedPtr<FSceneViewport> SceneViewport;
	/** The orders of the viewport's children. */
	TArray<int32> ZOrders;
	double Time = 0.0;
	EMouseCaptureMode MouseCaptureMode = EMouseCaptureMode::CapturePermanently;
	EMouseLockMode MouseLockMode = EMouseLockMode::LockOnCapture;
	bool bHideCursorDuringCapture = false;
	bool bIgnoreInput = false;
};

#include "Framework/Application/SlateApplication.h"

TSharedPtr<FSlateApplication> FSlateApplication::CurrentApplication;

void FSlateApplication::Create() { CurrentApplication = MakeShared<FSlateApplication>(); }

void FSlateApplication::Shutdown() { CurrentApplication.Reset(); }

void FSlateApplication::SetLastInputDeviceType(EInputDeviceType InType)
{
	if (LastInputDeviceType != InType)
	{
		LastInputDeviceType = InType;
		LastInputDeviceTypeChanged.Broadcast(InType);
	}
}

bool FSlateApplication::RegisterInputPreProcessor(TSharedPtr<IInputProcessor> InputProcessor, const int32 Index)
{
	if (!InputProcessor.IsValid() || InputPreProcessors.Contains(InputProcessor))
	{
		return false;
	}
	InputPreProcessors.Insert(InputProcessor, InputPreProcessors.IsValidIndex(Index) ? Index : InputPreProcessors.Num());
	return true;
}

template<class EventType> bool FSlateApplication::PreProcess(bool (IInputProcessor::*Handler)(FSlateApplication&, const EventType&), const EventType& Event)
{
	// Iterates over a copy, because a handler may register and unregister pre-processors.
	const TArray<TSharedPtr<IInputProcessor>> Processors = InputPreProcessors;
	for (const TSharedPtr<IInputProcessor>& Processor : Processors)
	{
		if (InputPreProcessors.Contains(Processor) && (Processor.Get()->*Handler)(*this, Event))
		{
			return true;
		}
	}
	return false;
}

void FSlateApplication::TickPreProcessors(float DeltaTime)
{
	const TArray<TSharedPtr<IInputProcessor>> Processors = InputPreProcessors;
	for (const TSharedPtr<IInputProcessor>& Processor : Processors)
	{
		Processor->Tick(DeltaTime, *this, Cursor);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Input

template<class EventType>
bool FSlateApplication::Route(const FWidgetPath& InPath, THandler<EventType> Preview, THandler<EventType> Handler, const EventType& Event)
{
	FReply Reply = FReply::Unhandled();
	// A disabled widget gets no events, and neither do the widgets inside it.
	FWidgetPath Path = InPath;
	const int32 Disabled = Path.Widgets.IndexOfByPredicate([](const FArrangedWidget& Step) { return !Step.Widget->IsEnabled(); });
	while (Disabled != INDEX_NONE && Path.Widgets.Num() > Disabled)
	{
		Path.Widgets.Pop();
	}
	for (int32 Index = 0; Preview && Index < Path.Widgets.Num() && !Reply.IsEventHandled(); ++Index)
	{
		Reply = (Path.Widgets[Index].Widget.Get().*Preview)(Path.Widgets[Index].Geometry, Event);
	}
	for (int32 Index = Path.Widgets.Num() - 1; Index >= 0 && !Reply.IsEventHandled(); --Index)
	{
		Reply = (Path.Widgets[Index].Widget.Get().*Handler)(Path.Widgets[Index].Geometry, Event);
	}
	const TSharedRef<FSlateUser> User = GetOrCreateUser(int32(Event.GetUserIndex()));
	if (Reply.ShouldReleaseMouse() || Reply.GetMouseCaptor())
	{
		User->MouseCaptor = Reply.GetMouseCaptor();
	}
	if (const TSharedPtr<SWidget> Recipient = Reply.GetUserFocusRecepient())
	{
		SetUserFocus(Event.GetUserIndex(), Recipient, Reply.GetFocusCause());
	}
	if (Reply.GetNavigationType() != EUINavigation::Invalid)
	{
		AttemptNavigation(*User, Path, Reply.GetNavigationType());
	}
	return Reply.IsEventHandled();
}

bool FSlateApplication::ProcessKeyDownEvent(const FKeyEvent& InKeyEvent)
{
	HeldKeys.Add(InKeyEvent.GetKey());
	return PreProcess(&IInputProcessor::HandleKeyDownEvent, InKeyEvent)
		|| Route(GetOrCreateUser(InKeyEvent.GetUserIndex())->GetWeakFocusPath().ToWidgetPath(), &SWidget::OnPreviewKeyDown, &SWidget::OnKeyDown, InKeyEvent);
}

bool FSlateApplication::ProcessKeyUpEvent(const FKeyEvent& InKeyEvent)
{
	HeldKeys.Remove(InKeyEvent.GetKey());
	return PreProcess(&IInputProcessor::HandleKeyUpEvent, InKeyEvent)
		|| Route(GetOrCreateUser(InKeyEvent.GetUserIndex())->GetWeakFocusPath().ToWidgetPath(), THandler<FKeyEvent>(nullptr), &SWidget::OnKeyUp, InKeyEvent);
}

bool FSlateApplication::ProcessKeyCharEvent(const FCharacterEvent& InCharacterEvent)
{
	return Route(GetOrCreateUser(int32(InCharacterEvent.GetUserIndex()))->GetWeakFocusPath().ToWidgetPath(), THandler<FCharacterEvent>(nullptr),
		&SWidget::OnKeyChar, InCharacterEvent);
}

bool FSlateApplication::ProcessAnalogInputEvent(const FAnalogInputEvent& InAnalogInputEvent)
{
	return PreProcess(&IInputProcessor::HandleAnalogInputEvent, InAnalogInputEvent);
}

FWidgetPath FSlateApplication::FindPathUnderCursor() const
{
	FWidgetPath Path;
	const TSharedPtr<SWidget> Captor = Users[0]->GetCursorCaptor();
	if (Captor && FindPathToWidget(Captor.ToSharedRef(), Path))
	{
		return Path;
	}
	if (const TSharedPtr<SWidget> Widget = Users[0]->GetWidgetUnderCursor())
	{
		FindPathToWidget(Widget.ToSharedRef(), Path);
		return Path;
	}
	Path = Users[0]->GetWeakFocusPath().ToWidgetPath();
	const int32 Viewport = Path.Widgets.FindLastByPredicate([](const FArrangedWidget& Step) { return Step.Widget->IsGameViewport(); });
	while (Path.Widgets.Num() > Viewport + 1)
	{
		Path.Widgets.Pop();
	}
	return Path;
}

bool FSlateApplication::ProcessMouseButtonDownEvent(const FPointerEvent& InMouseEvent)
{
	HeldKeys.Add(InMouseEvent.GetEffectingButton());
	if (PreProcess(&IInputProcessor::HandleMouseButtonDownEvent, InMouseEvent))
	{
		return true;
	}
	const FWidgetPath Path = FindPathUnderCursor();
	const uint32 FocusBefore = Users[0]->FocusVersion;
	const bool bHandled = Route(Path, &SWidget::OnPreviewMouseButtonDown, &SWidget::OnMouseButtonDown, InMouseEvent);
	if (Path.IsValid() && Users[0]->FocusVersion == FocusBefore)
	{
		SetUserFocus(0, Path, EFocusCause::Mouse);
	}
	return bHandled;
}

bool FSlateApplication::ProcessMouseButtonUpEvent(const FPointerEvent& InMouseEvent)
{
	HeldKeys.Remove(InMouseEvent.GetEffectingButton());
	return PreProcess(&IInputProcessor::HandleMouseButtonUpEvent, InMouseEvent)
		|| Route(FindPathUnderCursor(), THandler<FPointerEvent>(nullptr), &SWidget::OnMouseButtonUp, InMouseEvent);
}

// ---------------------------------------------------------------------------------------------------------------------
// Focus

bool FSlateApplication::FindPathToWidget(TSharedRef<const SWidget> InWidget, FWidgetPath& OutWidgetPath, EVisibility VisibilityFilter) const
{
	OutWidgetPath.Widgets.Reset();
	for (TSharedPtr<SWidget> Step = ConstCastSharedRef<SWidget>(InWidget); Step; Step = Step->GetParentWidget())
	{
		if (!EVisibility::DoesVisibilityPassFilter(Step->GetVisibility(), VisibilityFilter))
		{
			break;
		}
		OutWidgetPath.Widgets.Insert({ Step.ToSharedRef(), Step->GetTickSpaceGeometry() }, 0);
		if (Step->Advanced_IsWindow())
		{
			return true;
		}
	}
	OutWidgetPath.Widgets.Reset();
	return false;
}

TSharedPtr<SWidget> FSlateApplication::GetUserFocusedWidget(uint32 UserIndex) const
{
	const TSharedPtr<FSlateUser> User = GetUser(int32(UserIndex));
	return User ? User->GetFocusedWidget() : nullptr;
}

bool FSlateApplication::HasFocusedDescendants(const TSharedRef<const SWidget>& Widget) const
{
	return Users.ContainsByPredicate([&Widget](const TSharedRef<FSlateUser>& User) { return User->HasFocusedDescendants(Widget); });
}

bool FSlateApplication::SetUserFocus(uint32 UserIndex, const TSharedPtr<SWidget>& WidgetToFocus, EFocusCause ReasonFocusIsChanging)
{
	FWidgetPath Path;
	return WidgetToFocus && FindPathToWidget(WidgetToFocus.ToSharedRef(), Path) && SetUserFocus(UserIndex, Path, ReasonFocusIsChanging);
}

bool FSlateApplication::SetUserFocus(const uint32 InUserIndex, const FWidgetPath& InFocusPath, const EFocusCause InCause)
{
	FWidgetPath Path = InFocusPath;
	while (Path.IsValid() && !Path.GetLastWidget()->SupportsKeyboardFocus())
	{
		Path.Widgets.Pop();
	}
	FSlateUser& User = *GetOrCreateUser(int32(InUserIndex));
	if (!Path.IsValid() || User.GetFocusedWidget() == Path.GetLastWidget())
	{
		return false;
	}
	ChangeFocus(User, Path, InCause);
	return true;
}

void FSlateApplication::ClearUserFocus(uint32 UserIndex, EFocusCause ReasonFocusIsChanging)
{
	FSlateUser& User = *GetOrCreateUser(int32(UserIndex));
	if (User.GetFocusedWidget())
	{
		ChangeFocus(User, FWidgetPath(), ReasonFocusIsChanging);
	}
}

void FSlateApplication::NotifyWidgetRemoved(const SWidget& Widget)
{
	for (const TSharedRef<FSlateUser>& User : TArray<TSharedRef<FSlateUser>>(Users))
	{
		if (User->FocusPath.ContainsWidget(&Widget))
		{
			FWidgetPath Path = User->FocusPath.ToWidgetPath();
			while (Path.IsValid() && !Path.GetLastWidget()->SupportsKeyboardFocus())
			{
				Path.Widgets.Pop();
			}
			ChangeFocus(*User, Path, EFocusCause::OtherWidgetLostFocus);
		}
	}
}

void FSlateApplication::ChangeFocus(FSlateUser& User, const FWidgetPath& NewPath, EFocusCause Cause)
{
	const FWeakWidgetPath OldPath = User.FocusPath;
	const TSharedPtr<SWidget> OldWidget = User.GetFocusedWidget();
	const TSharedPtr<SWidget> NewWidget = NewPath.IsValid() ? NewPath.GetLastWidget().ToSharedPtr() : nullptr;
	const FFocusEvent Event(Cause, uint32(User.UserIndex));
	User.FocusPath = NewPath;
	const uint32 Version = ++User.FocusVersion;

	FocusChanging.Broadcast(Event, OldPath, OldWidget, NewPath, NewWidget);

	// A listener may move the focus elsewhere, which ends this change.
	const auto IsCurrent = [&User, Version] { return User.FocusVersion == Version; };
	for (const TWeakPtr<SWidget>& Step : OldPath.Widgets)
	{
		if (const TSharedPtr<SWidget> Widget = Step.Pin(); Widget && IsCurrent())
		{
			Widget->OnFocusChanging(OldPath, NewPath, Event);
		}
	}
	for (const FArrangedWidget& Step : NewPath.Widgets)
	{
		if (!OldPath.ContainsWidget(&Step.Widget.Get()) && IsCurrent())
		{
			Step.Widget->OnFocusChanging(OldPath, NewPath, Event);
		}
	}
	if (OldWidget && IsCurrent())
	{
		OldWidget->OnFocusLost(Event);
	}
	if (NewWidget && IsCurrent())
	{
		const FReply Reply = NewWidget->OnFocusReceived(NewWidget->GetTickSpaceGeometry(), Event);
		if (const TSharedPtr<SWidget> Recipient = Reply.GetUserFocusRecepient(); Recipient && IsCurrent())
		{
			SetUserFocus(uint32(User.UserIndex), Recipient, Reply.GetFocusCause());
		}
	}
}

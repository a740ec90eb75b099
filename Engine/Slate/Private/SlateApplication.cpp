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
	// A handler may register and unregister pre-processors.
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

bool FSlateApplication::ProcessKeyDownEvent(const FKeyEvent& InKeyEvent) { return PreProcess(&IInputProcessor::HandleKeyDownEvent, InKeyEvent); }

bool FSlateApplication::ProcessKeyUpEvent(const FKeyEvent& InKeyEvent) { return PreProcess(&IInputProcessor::HandleKeyUpEvent, InKeyEvent); }

bool FSlateApplication::ProcessAnalogInputEvent(const FAnalogInputEvent& InAnalogInputEvent)
{
	return PreProcess(&IInputProcessor::HandleAnalogInputEvent, InAnalogInputEvent);
}

bool FSlateApplication::ProcessMouseButtonDownEvent(const FPointerEvent& InMouseEvent)
{
	return PreProcess(&IInputProcessor::HandleMouseButtonDownEvent, InMouseEvent);
}

bool FSlateApplication::ProcessMouseButtonUpEvent(const FPointerEvent& InMouseEvent)
{
	return PreProcess(&IInputProcessor::HandleMouseButtonUpEvent, InMouseEvent);
}

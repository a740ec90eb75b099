/*
 * Carries the messages of one channel in both directions as bunches with a header. SendBunch
 * numbers the reliable ones and keeps them until they are acknowledged, while an unreliable one
 * goes out at once or is lost. Incoming bunches pass from ReceivedRawBunch, which restores their
 * order, through ReceivedInOrder, which holds back what cannot be read yet, and Join, which puts
 * parts together, to Dispatch and the channel's own ReceivedBunch. Held and queued memory is
 * charged to the connection, so each path that drops a bunch from a list must also give its size
 * back.
 */
#include "Engine/Channel.h"

#include "Engine/NetConnection.h"
#include "Engine/NetDriver.h"
#include "Engine/PackageMapClient.h"
#include "HAL/PlatformTime.h"
#include "Net/CallAllowance.h"
#include "NetPrivate.h"
#include "UObject/ReceivedNames.h"

FOutBunch::FOutBunch(UChannel* InChannel, bool bInClose)
	: FNetBitWriter(InChannel->Connection->PackageMap, 1024)
	, Channel(InChannel)
	, bClose(bInClose)
	, bReliable(bInClose)
{}

FInBunch::FInBunch(UNetConnection* InConnection, const uint8* Src, int64 CountBits)
	: FNetBitReader(InConnection->PackageMap, Src, CountBits)
	, Connection(InConnection)
{}

UChannel::UChannel(UNetConnection* InConnection, int32 InChIndex, bool bInOpenedLocally)
	: Connection(InConnection)
	, ChIndex(InChIndex)
	, OpenedLocally(bInOpenedLocally)
	, OpenAcked(false)
	, Closing(false)
	, Broken(false)
{}

UChannel::~UChannel() = default;

// ---------------------------------------------------------------------------------------------------------------------
// Sending

static void WriteBunchHeader(
	FBitWriter& Writer, const FOutBunch& Bunch, int32 ChIndex, int32 Sequence, bool bFirst, bool bLast, int64 NumBits, uint32 RequiredExports)
{
	// The open flag belongs to the first part of a bunch, and the close flag to the last one.
	const bool bClose = Bunch.bClose && bLast;
	// The fields stand in a fixed order without names, and flags decide which of the later ones
	// are there. A change here therefore needs the same change wherever the header is read.
	Writer.WriteBit(Bunch.bReliable);
	Writer.WriteBit(Bunch.bOpen && bFirst);
	Writer.WriteBit(bClose);
	if (bClose)
	{
		Writer.WriteIntWrapped(uint32(Bunch.CloseReason), uint32(EChannelCloseReason::MAX));
	}
	uint32 Index = uint32(ChIndex);
	Writer.SerializeIntPacked(Index);
	// A reliable bunch always has a number. An unreliable one has it only if it must wait for a
	// reliable bunch, so a flag says whether it follows.
	if (!Bunch.bReliable)
	{
		Writer.WriteBit(Sequence != INDEX_NONE);
	}
	if (Sequence != INDEX_NONE)
	{
		Writer.WriteIntWrapped(uint32(Sequence) % NetLimits::SequenceRange, NetLimits::SequenceRange);
	}
	if (Bunch.bReliable)
	{
		// Only reliable bunches are split, so an unreliable one needs no part flags.
		Writer.WriteBit(bFirst);
		Writer.WriteBit(bLast);
	}
	Writer.WriteBit(RequiredExports > 0);
	if (RequiredExports > 0)
	{
		Writer.SerializeIntPacked(RequiredExports);
	}
	uint32 Size = uint32(NumBits);
	Writer.SerializeIntPacked(Size);
}

bool UChannel::IsQueued(int32 Sequence) const
{
	// An acknowledged record may still be in the list behind an older one, so finding a record
	// does not mean that it is unsent. NumSent decides that.
	const FOutRecord* const Record = FindRecord(Sequence);
	return Record && Record->NumSent == 0;
}

bool UChannel::SendBunch(FOutBunch& Bunch)
{
	if (Closing || Connection->GetConnectionState() == USOCK_Closed)
	{
		return false;
	}
	const int64 NumBits = Bunch.GetNumBits();
	if (Bunch.IsError() || NumBits > NetLimits::MaxBunchBytes * 8)
	{
		UE_LOG(LogNet, Error, TEXT("A message of %lld bytes on channel %d of %s cannot be sent"), NumBits / 8, ChIndex, *Connection->LowLevelDescribe());
		return false;
	}
	// Set only after the checks, so a closing bunch that is refused leaves the channel open. From
	// here on every further bunch is refused.
	Closing = Bunch.bClose;

	// The control channel brings the paths itself. It must not wait for those that were written into a message that was refused.
	const uint32 RequiredExports = ChIndex > 0 ? Connection->GetPackageMap()->TakeRequiredPaths() : 0;
	// Opening and closing must not get lost, and only reliable bunches can be split. If the bunch
	// that this one must follow has not been sent yet, this one becomes reliable too and takes a
	// later number in the same sequence.
	Bunch.bReliable |= Bunch.bOpen || Bunch.bClose || NumBits > NetLimits::MaxPartBits || IsQueued(Bunch.After);
	if (Bunch.bReliable)
	{
		// A channel with much data uses the bulk queue, so that it does not delay the others. The channel of the player's own controller
		// never does, because it carries the answers to his requests, and later messages of other objects may depend on them.
		const int64 NumParts = NumOutRec + NumBits / NetLimits::MaxPartBits;
		// Once a channel has used the bulk queue, it stays there while its last bulk part is not
		// older than the first unacknowledged one. The division rounds down: 3 records and a
		// message of 2.5 parts count as 5.
		const bool bIsBulk = ChIndex > 1 && (NumParts > NetLimits::MaxPartsBeforeOthers || LastBulkSequence >= GetFirstUnacked());
		int64 FirstBit = 0;
		// The body runs at least once, because an empty bunch, such as a plain close, still needs
		// its header sent. With a limit of M bits, 2M + 5 bits become parts of M, M and 5 bits,
		// and exactly 2M bits become two parts.
		do
		{
			const int64 PartBits = FMath::Min(NumBits - FirstBit, NetLimits::MaxPartBits);
			AddReliable(Bunch, FirstBit, PartBits, RequiredExports, bIsBulk);
			FirstBit += PartBits;
		} while (FirstBit < NumBits);
		return true;
	}

	if (!Connection->HasRoom())
	{
		return false; // an unreliable bunch that cannot be sent counts as lost
	}
	FBitWriter Writer(NumBits + 256);
	// If the record of Bunch.After is gone, that bunch and all before it have been acknowledged,
	// so there is nothing left to wait for and no number is sent.
	WriteBunchHeader(Writer, Bunch, ChIndex, FindRecord(Bunch.After) ? Bunch.After : INDEX_NONE, true, true, NumBits, RequiredExports);
	Writer.SerializeBits(const_cast<uint8*>(Bunch.GetData()), NumBits);
	Connection->SendRawBunch(Writer.GetData(), Writer.GetNumBits(), ChIndex, INDEX_NONE);
	return true;
}

// Gives one part its own sequence number and stores it complete with its header, so that sending
// it again needs neither the bunch nor the other parts.
void UChannel::AddReliable(const FOutBunch& Bunch, int64 FirstBit, int64 NumBits, uint32 RequiredExports, bool bIsBulk)
{
	FOutRecord Record;
	Record.Sequence = NextOutSequence++;
	Record.bOpens = Bunch.bOpen;
	Record.bIsBulk = bIsBulk;
	LastBulkSequence = bIsBulk ? Record.Sequence : LastBulkSequence;
	FBitWriter Writer(NumBits + 256);
	WriteBunchHeader(Writer, Bunch, ChIndex, Record.Sequence, FirstBit == 0, FirstBit + NumBits == Bunch.GetNumBits(), NumBits, RequiredExports);
	TArray<uint8> Part;
	// A part may begin in the middle of a byte of the bunch, so its bits are first moved to the
	// start of a buffer. The size is rounded up to whole bytes: 9 bits take 2.
	Part.AddZeroed(int32((NumBits + 7) / 8));
	if (NumBits > 0)
	{
		appBitsCpy(Part.GetData(), 0, Bunch.GetData(), int32(FirstBit), int32(NumBits));
		Writer.SerializeBits(Part.GetData(), NumBits);
	}
	Record.NumBits = Writer.GetNumBits();
	Record.Bits.Append(Writer.GetData(), int32(Writer.GetNumBytes()));
	// AckReliable or ReleaseAll subtracts the same size again. Bits must therefore not change
	// while the record waits.
	Connection->QueuedBytes += Record.Bits.Num();
	OutReliable.PushLast(MoveTemp(Record));
	++NumOutRec;
	const bool bAtFront = ChIndex == 0; // The control channel brings the paths for which other channels wait.
	Connection->QueueReliable(ChIndex, NextOutSequence - 1, bAtFront, bIsBulk);
}

UChannel::FOutRecord* UChannel::FindRecord(int32 Sequence)
{
	// The records have consecutive numbers, so the distance from the first one is the index. If
	// the list holds 7, 8 and 9, then 9 gives index 2, while 6 and 10 give null.
	const int32 Index = OutReliable.IsEmpty() ? INDEX_NONE : Sequence - OutReliable.First().Sequence;
	return Index >= 0 && Index < OutReliable.Num() ? &OutReliable[Index] : nullptr;
}

// Acknowledgements may come in any order. The bytes are freed at once, but a record leaves the
// list only when all before it are acknowledged: with 5 and 6 waiting, 6 is just marked, and then
// 5 removes both. A repeated acknowledgement subtracts nothing, because Bits is already empty.
void UChannel::AckReliable(int32 Sequence)
{
	if (FOutRecord* Record = FindRecord(Sequence))
	{
		Record->bAcked = true;
		Connection->QueuedBytes -= Record->Bits.Num();
		Record->Bits.Empty();
		while (!OutReliable.IsEmpty() && OutReliable.First().bAcked)
		{
			const bool bOpened = OutReliable.First().bOpens;
			ForgetFirstReliable();
			// All parts of an opening bunch carry bOpens. The opening is complete only when the
			// next record does not belong to it.
			OpenAcked |= bOpened && (OutReliable.IsEmpty() || !OutReliable.First().bOpens);
		}
		if (OutReliable.IsEmpty() && Closing)
		{
			Connection->DoneChannels.AddUnique(ChIndex);
		}
	}
}

void UChannel::ForgetFirstReliable()
{
	OutReliable.PopFirst();
	--NumOutRec;
}

void UChannel::NakReliable(int32 Sequence)
{
	if (FOutRecord* Record = FindRecord(Sequence); Record && !Record->bAcked)
	{
		// Goes to the front, because the other end holds back all later reliable bunches of this
		// channel until this one arrives.
		Connection->QueueReliable(ChIndex, Sequence, true, Record->bIsBulk);
	}
}

void UChannel::Close(EChannelCloseReason Reason)
{
	if (!Closing)
	{
		FOutBunch Bunch(this, true);
		Bunch.CloseReason = Reason;
		CloseReason = Reason;
		// SendBunch sets Closing, which makes a second call to Close do nothing.
		SendBunch(Bunch);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Receiving

/** Returns the memory that a waiting bunch takes. Even an empty one takes some. */
static int64 GetHeldSize(const FInBunch& Bunch) { return int64(sizeof(Bunch)) + Bunch.GetNumBytes(); }

UChannel::FIncoming& UChannel::GetIncoming()
{
	if (!Incoming)
	{
		Incoming = MakeUnique<FIncoming>();
	}
	return *Incoming;
}

// Gives back what the channel has charged to the connection. The incoming lists are not emptied,
// so this must run only once for a channel.
void UChannel::ReleaseAll()
{
	while (!OutReliable.IsEmpty())
	{
		Connection->QueuedBytes -= OutReliable.First().Bits.Num();
		ForgetFirstReliable();
	}
	if (Incoming)
	{
		for (const TUniquePtr<FInBunch>& Bunch : Incoming->Early)
		{
			Connection->Release(GetHeldSize(*Bunch));
		}
		for (const TUniquePtr<FInBunch>& Bunch : Incoming->Waiting)
		{
			Connection->Release(GetHeldSize(*Bunch));
		}
		Connection->Release(Incoming->Partial.GetNumBytes());
	}
}

void UChannel::ReceivedRawBunch(TUniquePtr<FInBunch> Bunch)
{
	FIncoming& In = GetIncoming();
	// Only the remainder of the number is sent. The sender never has more than half of the range unacknowledged, so the number is unambiguous.
	constexpr int32 Range = NetLimits::SequenceRange;
	// Counts how far the bunch lies ahead of the expected one, across the wrap. If the range were
	// 1024 and 1030 came next, a received 8 would be 2 ahead and become 1032, while a received 2
	// would be 1020 ahead and so count as old.
	const int32 Ahead = (Bunch->Sequence - In.NextSequence % Range + Range) % Range;
	if (Bunch->Sequence == INDEX_NONE || Ahead >= Range / 2)
	{
		if (!Bunch->bReliable) // otherwise it has come before
		{
			ReceivedInOrder(MoveTemp(Bunch));
		}
		return;
	}
	Bunch->Sequence = In.NextSequence + Ahead;
	// An unreliable bunch that is 0 ahead names the very reliable bunch that is still expected, so
	// it has to wait as well.
	if (Ahead > 0 || !Bunch->bReliable)
	{
		// An unreliable bunch stands behind the reliable one for which it waits, and behind those that have come before it.
		int32 Place = In.Early.Num();
		const auto IsLater = [&Bunch](const FInBunch& Other)
		{ return Other.Sequence > Bunch->Sequence || (Other.Sequence == Bunch->Sequence && Bunch->bReliable && !Other.bReliable); };
		// Searches from the back, so bunches with equal rank keep their order of arrival. If 6
		// waits only as an unreliable bunch, the reliable 6 goes before it.
		while (Place > 0 && IsLater(*In.Early[Place - 1]))
		{
			--Place;
		}
		if (Bunch->bReliable && Place > 0 && In.Early[Place - 1]->Sequence == Bunch->Sequence)
		{
			Connection->Close({ ENetCloseResult::CorruptData, TEXT("a reliable message came twice") });
			return;
		}
		Connection->Hold(GetHeldSize(*Bunch));
		In.Early.Insert(MoveTemp(Bunch), Place);
		return;
	}

	++In.NextSequence;
	ReceivedInOrder(MoveTemp(Bunch));
	// The added bool makes the limit differ by kind. If 6 is expected, a reliable 6 may pass, but
	// an unreliable 6 only after the reliable one has raised NextSequence to 7. Reading a bunch
	// can close the connection, which ends the loop.
	while (In.Early.Num() > 0 && In.Early[0]->Sequence < In.NextSequence + In.Early[0]->bReliable && Connection->GetConnectionState() != USOCK_Closed)
	{
		TUniquePtr<FInBunch> Next = MoveTemp(In.Early[0]);
		In.Early.RemoveAt(0);
		Connection->Release(GetHeldSize(*Next));
		In.NextSequence += Next->bReliable;
		ReceivedInOrder(MoveTemp(Next));
	}
}

// The answer changes with time, as paths arrive, the player controller comes or the server's
// working time recovers. Whoever changes one of these has to see to it that DispatchWaiting runs
// again.
bool UChannel::CanRead(const FInBunch& Bunch) const
{
	// Channel 1 brings the player controller of this client. All later channels wait for it.
	return Bunch.RequiredExports <= Connection->GetPackageMap()->GetNumPathsReceived()
		&& (Connection->Driver->IsServer() ? Connection->GetCallAllowance().HasTimeLeft() : ChIndex <= 1 || Connection->bHasPlayer);
}

void UChannel::ReceivedInOrder(TUniquePtr<FInBunch> Bunch)
{
	FIncoming& In = GetIncoming();
	// As soon as one bunch waits, all later ones must queue behind it, even if they could be read,
	// or they would overtake it.
	if (In.Waiting.Num() > 0 || !CanRead(*Bunch))
	{
		Connection->Hold(GetHeldSize(*Bunch));
		In.Waiting.Add(MoveTemp(Bunch));
		Connection->WaitingChannels.Add(ChIndex);
		return;
	}
	Join(*Bunch);
}

// Returns true if the channel needs no further call, because nothing waits any more or the
// connection has closed. CanRead is asked again before each bunch, since reading the last one may
// have used up the time.
bool UChannel::DispatchWaiting()
{
	FIncoming& In = GetIncoming();
	while (In.Waiting.Num() > 0 && CanRead(*In.Waiting[0]))
	{
		// The bunch leaves the list before it is read, so a nested call during the reading cannot
		// meet it again.
		const TUniquePtr<FInBunch> Bunch = MoveTemp(In.Waiting[0]);
		In.Waiting.RemoveAt(0);
		Connection->Release(GetHeldSize(*Bunch));
		Join(*Bunch);
		if (Connection->GetConnectionState() == USOCK_Closed)
		{
			return true;
		}
	}
	return In.Waiting.IsEmpty();
}

void UChannel::Join(FInBunch& Bunch)
{
	FIncoming& In = GetIncoming();
	if (!Bunch.bReliable || (Bunch.bPartialInitial && Bunch.bPartialFinal))
	{
		Dispatch(Bunch);
		return;
	}
	// The two flags are equal in both wrong cases: a first part while another message is
	// unfinished, and a later part without a first one.
	if (Bunch.bPartialInitial == In.bHasPartial || In.Partial.GetNumBytes() + Bunch.GetNumBytes() > NetLimits::MaxBunchBytes)
	{
		Connection->Close({ ENetCloseResult::CorruptData, TEXT("parts of a message do not fit") });
		return;
	}
	if (Bunch.bPartialInitial)
	{
		In.bHasPartial = true;
		// Only the first part has the open flag, so it is remembered here. The close flag and its
		// reason come from the last part.
		In.bPartialOpens = Bunch.bOpen;
	}
	In.Partial.SerializeBits(const_cast<uint8*>(Bunch.GetData()), Bunch.GetNumBits());
	Connection->Hold(Bunch.GetNumBytes());
	if (Bunch.bPartialFinal)
	{
		FInBunch Whole(Connection, In.Partial.GetData(), In.Partial.GetNumBits());
		Whole.ChIndex = ChIndex;
		Whole.bReliable = true;
		Whole.bOpen = In.bPartialOpens;
		Whole.bClose = Bunch.bClose;
		Whole.CloseReason = Bunch.CloseReason;
		Connection->Release(In.Partial.GetNumBytes());
		// Emptied before Dispatch, so that ReleaseAll does not count these bytes again if reading
		// the message ends the connection.
		In.Partial = FBitWriter(0, true);
		In.bHasPartial = false;
		Dispatch(Whole);
	}
}

void UChannel::Dispatch(FInBunch& Bunch)
{
	if (bPeerClosed || Connection->GetConnectionState() == USOCK_Closed)
	{
		return;
	}
	// A broken channel skips the contents, but the close flag below still takes effect.
	if (!Broken)
	{
		const bool bIsFromClient = Connection->Driver->IsServer();
		const FClientNameScope NameScope(bIsFromClient ? &Connection->ClientNameBytes : nullptr);
		const FClientLogScope LogScope(bIsFromClient ? &Connection->LogAllowance : nullptr);
		const double Start = FPlatformTime::Seconds();
		ReceivedBunch(Bunch);
		// CanRead checks this sum on the server. After a message of 40 ms from a sum of 0, the
		// client's next ones wait until it falls below 30 ms, which takes about 20 ms at half of
		// the passing time.
		Connection->GetCallAllowance().AddWork(FPlatformTime::Seconds() - Start);
		if (Bunch.IsError())
		{
			Connection->Close({ ENetCloseResult::CorruptData, FString::Printf(TEXT("a message on channel %d does not read"), ChIndex) });
			return;
		}
	}
	// Set only after the message was read, so that the player controller is there before the later
	// channels are let through.
	Connection->bHasPlayer |= ChIndex == 1;
	if (Bunch.bClose)
	{
		bPeerClosed = true;
		CloseReason = Bunch.CloseReason;
		Connection->DoneChannels.AddUnique(ChIndex);
	}
}

#pragma once

#include "Engine/Channel.h"
#include "Net/NetResult.h"

/** What the two ends tell each other beside actors. */
enum class ENetMessage : uint8
{
	// In the order of a login
	Hello, // client: its version, and a token if it wants to be encrypted
	EncryptionAck, // server: the key of the token holds from now on
	Challenge, // server
	Login, // client: who he is and what he asks for
	Welcome, // server: the map
	NetSpeed, // client: what his line takes
	Join, // client: the map is loaded
	Failure, // server: why not

	Paths, // what numbers of objects stand for
	LevelVisible, // client: a level is there, or gone
	Destroyed, // server: an actor that came with the map is gone

	MAX
};

/** The channel that is always there. */
class UControlChannel final : public UChannel
{
public:
	UControlChannel(UNetConnection* InConnection, int32 InChIndex)
		: UChannel(InConnection, InChIndex, true)
	{}

	FOutBunch MakeMessage(ENetMessage Message);
	template<typename... Types> void Send(ENetMessage Message, Types... Values)
	{
		FOutBunch Bunch = MakeMessage(Message);
		(void)(static_cast<FArchive&>(Bunch) << ... << Values);
		SendBunch(Bunch);
	}
	/** Sends Challenge; the login goes on with the client's answer. */
	void SendChallenge();

protected:
	virtual void ReceivedBunch(FInBunch& Bunch) override;

private:
	void ReceivedFromClient(ENetMessage Message, FInBunch& Bunch);
	void ReceivedFromServer(ENetMessage Message, FInBunch& Bunch);
	void ReceivedHello(FInBunch& Bunch);
	void ReceivedLogin(FInBunch& Bunch);
	void ReceivedJoin();
	void Refuse(ENetCloseResult Result, const FString& Reason);
};
